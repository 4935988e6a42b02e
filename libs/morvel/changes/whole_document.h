#pragma once

#include <set>
#include <string>

#include "parts.h"

namespace morvel {

// What a changed object does not tell by itself.

// Pages and annotations name their tags by numbers, which some programs give out anew. Whether each
// of them still leads to the same tags, and new numbers to new fields only.
bool are_tags_kept(const orvan::pdfobj::Document& before, const orvan::pdfobj::Document& after);

// Viewers draw some fields themselves, from the value and the form's settings: those without an
// appearance, and all of them where the form asks for it. Whether a later revision has changed
// these settings so that a value from before shows otherwise, or shows something else than itself.
bool are_values_drawn_otherwise(const orvan::pdfobj::Document& before,
                                const orvan::pdfobj::Document& after);

// What the document says of itself to people, each text with the entry to which it belongs: titles,
// authors, subjects and keywords, some of which viewers show in the bar of their window. Other
// dates and programs are left out, as every honest writer states its own.
using Properties = std::set<std::pair<std::string, std::string>>;
Properties stated_properties(const orvan::pdfobj::Document& document);

// All that a content could name, such as fonts, however oddly it is written.
std::set<std::string> names_in(std::string_view content);

}  // namespace morvel

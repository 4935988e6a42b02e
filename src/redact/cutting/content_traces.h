#pragma once

#include <map>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "pdfobj/structure/object_set.h"

namespace orvan::redact {

// Besides the content of a page or form, lists go on telling of what was cut out of it. `holder` is
// the page or the form's dictionary.

// Sequences of marked content that lost something, by the order in which they begin.
using CutSequences = std::set<std::size_t>;

// Viewers look among the resources of whoever draws a form for what it does not have. Adds what its
// content names there. Answers the dictionaries that had other entries already, with what came to
// them: some viewers don't look further then, and would draw more than before.
using BorrowedEntries = std::vector<std::pair<QPDFObjectHandle, std::string>>;
BorrowedEntries complete_resources(QPDFObjectHandle form, QPDFObjectHandle outer,
                                   const std::string& content);

// Drops what was said of sequences that the content no longer names. Other entries stay: forms may
// count on the resources of whoever draws them.
void prune_properties(QPDFObjectHandle resources, const std::string& content);

pdfobj::ObjectSet content_streams(QPDFObjectHandle page);

// Adds the images, forms, patterns and masks that content with these resources can draw.
void add_drawable(QPDFObjectHandle resources, pdfobj::ObjectSet& objects);

pdfobj::ObjectSet fonts_in(QPDFObjectHandle holder);

// What sequences say of their content, for screen readers and copying, would go on telling it.
// Answers what opens such sequences from now on, by where they begin, and adds the numbers that
// the document's structure has for them.
std::map<std::size_t, std::string> silent_openings(QPDFObjectHandle holder,
                                                   const std::string& content,
                                                   const CutSequences& sequences,
                                                   std::set<long long>& numbers);
// A form of its own, with what is left of another one and the entries of its dictionary.
QPDFObjectHandle new_form(const pdfobj::Document& document, QPDFObjectHandle entries,
                          const std::string& content);

}  // namespace orvan::redact

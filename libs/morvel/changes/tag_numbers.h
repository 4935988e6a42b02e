#pragma once

#include "pdfobj/document.h"

namespace morvel {

// Pages and annotations name their tags by numbers, which some programs give out anew. Whether each
// of them still leads to the same tags.
bool are_tags_kept(const orvan::pdfobj::Document& before, const orvan::pdfobj::Document& after);

}  // namespace morvel

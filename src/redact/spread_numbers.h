#pragma once

#include "patterns.h"
#include "phrase_search.h"

namespace orvan::redact {

// Numbers whose groups the page has set so far apart that they became texts of their own: in lines
// that are stretched to the edges of their column, and in the short lines of a narrow one. Only
// what goes over such gaps.
std::set<FoundPhrase> find_spread_numbers(PatternId pattern, const pdf::PageTextLayout& page);

}  // namespace orvan::redact

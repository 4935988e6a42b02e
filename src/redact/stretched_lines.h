#pragma once

#include "patterns.h"
#include "phrase_search.h"

namespace orvan::redact {

// What stands in a line whose words are so far apart, as where it is stretched to the edges of its
// column, that the layout took them for cells. Only what goes over such gaps.
std::set<FoundPhrase> find_in_stretched_lines(PatternId pattern, const pdf::PageTextLayout& page);

}  // namespace orvan::redact

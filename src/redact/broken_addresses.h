#pragma once

#include <cstddef>

#include "pdf/text/search/matching.h"

namespace orvan::redact {

// Whether an address that stands before the end of a line goes on in the next one. Programs break
// them behind a sign, or where a whole line has no room for them; elsewhere a name, a town or the
// end of a sentence stands above an address. `gap` is the first blank of the line's end, and `line`
// how many lines end before it.
bool breaks_address(const pdf::TextBlock& block, const pdf::CharacterTable& table, std::size_t gap,
                    std::size_t line);

}  // namespace orvan::redact

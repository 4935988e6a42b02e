#pragma once

#include <cstddef>

#include "page_reading.h"

namespace orvan::redact {

// Whether an address that stands before the end of a line goes on in the next one. Programs break
// them behind a sign, or where a whole line has no room for them; elsewhere a name, a town or the
// end of a sentence stands above an address. `gap` is the first blank of the line's end.
bool breaks_address(const pdf::PageTextLayout& page, const ReadText& reading, std::size_t gap);

}  // namespace orvan::redact

#pragma once

#include <vector>

#include "page_reading.h"

namespace orvan::redact {

// Recognition writes each word of a scan for itself, so that lines which are stretched to the edges
// of their column look like the rows of a table. Answers their last figures with those that the
// next line begins with.
std::vector<ReadText> read_over_scanned_lines(const pdf::PageTextLayout& page);

}  // namespace orvan::redact

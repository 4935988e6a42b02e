#pragma once

#include <vector>

#include "page_reading.h"

namespace orvan::redact {

// Lines that are stretched to the edges of their column can look like the rows of a table, above all
// in scans, where each word stands for itself. Answers figures with those that stand close behind
// them, or that the next line begins with.
std::vector<ReadText> read_over_gaps(const pdf::PageTextLayout& page, bool is_scan);

}  // namespace orvan::redact

#pragma once

#include <string>
#include <vector>

#include "pdf/text/page_text_layout.h"

namespace orvan::redact {

// What a table calls one of its texts: the nearest words above it and on its left.
std::vector<std::string> headings_of(const pdf::PageTextLayout& page, const pdf::TextBlock& text);

}  // namespace orvan::redact

#pragma once

#include "pdf/text/page_text_layout.h"
#include "redact/patterns/patterns.h"

namespace orvan::redact {

// The nearest words above it and on its left.
TableHeadings headings_of(const pdf::PageTextLayout& page, const pdf::TextBlock& text);

}  // namespace orvan::redact

#pragma once

#include <string>

#include "pdf/text/page_text_layout.h"

namespace orvan::redact {

// What a table calls one of its texts: the nearest words above it and on its left.
struct TableHeadings {
    std::string above, left;
    bool heads_list = false;  // the one above has several values below it
};
TableHeadings headings_of(const pdf::PageTextLayout& page, const pdf::TextBlock& text);

}  // namespace orvan::redact

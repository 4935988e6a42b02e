#pragma once

#include <optional>
#include <vector>

#include "../document.h"

namespace orvan::pdfobj {

// What stands below a page's thumbnail: "iv", "A-3". An empty style shows only the prefix.
struct PageLabel {
    std::string style;
    std::string prefix;  // as the file's string has it
    long long number = 1;
};

// One for each page; empty when the document has no labels of its own.
std::vector<PageLabel> read_page_labels(const Document& document, std::size_t page_count);

// Pages keep the label that is printed on them when others go or come; a new page without one
// gets its place in the document.
void write_page_labels(const Document& document,
                       const std::vector<std::optional<PageLabel>>& labels);

}  // namespace orvan::pdfobj

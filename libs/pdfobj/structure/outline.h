#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "../document.h"

namespace orvan::pdfobj {

// An entry of the outline.
struct BookmarkNode {
    std::string title;
    std::uint16_t page = 0;  // from 0
    std::vector<BookmarkNode> children;
};

// Replaces the document's outline; an empty list removes it. Throws AppError, and then nothing has
// changed, when an entry leads to a page that is not there.
void write_outline(const Document& document, const std::vector<BookmarkNode>& nodes);

}  // namespace orvan::pdfobj

#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "../document.h"

namespace orvan::pdfobj {

// An entry of the outline.
struct BookmarkNode {
    std::string title;
    std::uint16_t page = 0;  // from 0
    std::vector<BookmarkNode> children;
    bool has_page = true;  // else it leads to the web or nowhere, and `page` is 0
};

// The document's outline. An entry that leads to no page of it counts as leading to the first; one
// without a title has none. Loops are cut; what lies deeper than 100 levels moves up to there.
std::vector<BookmarkNode> read_outline(const Document& document);

// The new places of some of a document's pages, by their former ones.
using PagePlaces = std::map<std::size_t, std::size_t>;

// The part of what read_outline() gave that leads to these pages. An entry that leads elsewhere
// stays as the heading of others, and leads to the first of them.
std::vector<BookmarkNode> bookmarks_among(const std::vector<BookmarkNode>& nodes,
                                          const PagePlaces& places);

// The objects of its entries, each followed by those below it.
std::vector<QPDFObjectHandle> read_outline_items(const Document& document);

// Replaces the document's outline; an empty list removes it. Entries that read_outline() gave and
// that were only renamed or moved still lead where they did, if out of the document, and look the
// same. Throws AppError, and then nothing has
// changed, when an entry leads to a page that is not there.
void write_outline(const Document& document, const std::vector<BookmarkNode>& nodes);

}  // namespace orvan::pdfobj

#pragma once

#include <cstdint>
#include <vector>

#include "base/bytes.h"
#include "bookmarks/outline.h"

namespace orvan::combine {

// New files in the clear, each with some pages of an unprotected one, in the given order, with
// their links and fields. `use` is called with each as it gets ready, from several threads at once.
// Throws pdfobj::PdfError.
void extract_parts(const SharedBytes& file, const std::vector<std::vector<std::uint16_t>>& parts,
                   const std::function<void(std::size_t part, Bytes file)>& use);

Bytes extract_pages(const SharedBytes& file, const std::vector<std::uint16_t>& indices);

// A page of a combined document.
struct CombinePageRef {
    std::size_t source = 0;  // which of the files
    std::uint16_t page_index = 0;
    int quarter_turns = 0;  // clockwise; 0 leaves the page as it is
};

// A new file of pages of several unprotected ones. Links lead to their pages wherever these stand
// now. Throws pdfobj::PdfError.
Bytes combine_pages(const std::vector<SharedBytes>& files, const std::vector<CombinePageRef>& pages,
                    const std::vector<bookmarks::BookmarkNode>& outline);

}  // namespace orvan::combine

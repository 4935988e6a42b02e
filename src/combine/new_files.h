#pragma once

#include <cstdint>
#include <functional>
#include <vector>

#include "base/bytes.h"
#include "pdfobj/structure/outline.h"
#include "pdfobj/structure/page_source.h"

namespace orvan::combine {

// A page of a combined document.
struct CombinePageRef {
    std::size_t source = 0;  // which of the files
    std::uint16_t page_index = 0;
    int quarter_turns = 0;  // clockwise; 0 leaves the page as it is
};

using Finish = std::function<void(const std::vector<pdfobj::PageSource>& sources,
                                  const pdfobj::Document& target)>;

// A new file of pages of several unprotected ones. Links lead to their pages wherever these stand
// now. `finish` adds what else belongs to the pages, once all are in the new file. Throws
// pdfobj::PdfError.
Bytes combine_pages(const std::vector<SharedBytes>& files, const std::vector<CombinePageRef>& pages,
                    const std::vector<pdfobj::BookmarkNode>& outline, const Finish& finish = {});

}  // namespace orvan::combine

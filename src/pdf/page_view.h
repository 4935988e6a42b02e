#pragma once

#include <vector>

#include "handlers/rendering.h"
#include "morvel/changes/page_pictures.h"
#include "pdfium_document.h"
#include "pdfobj/structure/page_frame.h"
#include "pixels.h"

namespace orvan::pdf {

// Rows of a page as people see and read them, from one edge to the other. Pages of other documents
// are seen in the same way. All places are in pixels of its pictures, which are RGB ones.
struct PageView {
    pdfobj::PageFrame frame;
    double scale = 1;  // pixels for a unit of the page
    PixelArea rows = {};

    Image draw(PdfiumDocument& document, std::size_t page) const;

    // What fields and notes say is then a part of the page's text, which looks a little different.
    std::vector<morvel::PrintedLine> read(PdfiumDocument& document, std::size_t page) const;

    // With the pixels around it: edges are smoothed.
    morvel::PixelBox box_of(const Rect& place) const;
};

Image draw(PdfiumDocument& document, std::size_t page, double scale, const PixelArea& part);

// Those of their letters that stand there.
std::vector<morvel::PrintedLine> lines_within(std::span<const morvel::PrintedLine> lines,
                                              const morvel::PixelBox& place);

bool is_blank(const Image& page, const morvel::PixelBox& box);

}  // namespace orvan::pdf

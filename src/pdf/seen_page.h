#pragma once

#include <optional>
#include <vector>

#include "handlers/rendering.h"
#include "morvel/changes/page_pictures.h"
#include "pdfium_document.h"
#include "pdfobj/structure/page_frame.h"
#include "pixels.h"

namespace orvan::pdf {

// Pages as people see and read them. All places are in pixels of a picture of the whole page.

// In RGB, at so many pixels for a point.
Image draw(PdfiumDocument& document, std::size_t page, double scale,
           const std::optional<PixelArea>& part = {});

// What one picture shows in this place, in the other.
void copy_place(const Image& from, const morvel::PixelBox& place, Image& to);

// Leaves what stands around the place there.
void erase(Image& picture, const morvel::PixelBox& place);

// What fields and notes say is then a part of the page's text, which looks a little different.
void print_fields(PdfiumDocument& document, std::size_t page);

std::vector<morvel::PrintedLine> read_lines(const PdfiumDocument& document, std::size_t page,
                                            double width, double height);

std::vector<morvel::PrintedLine> lines_within(std::span<const morvel::PrintedLine> lines,
                                              const morvel::PixelBox& place);

// With the pixels around it: edges are smoothed.
morvel::PixelBox place_of(const Rect& place, const pdfobj::PageFrame& frame, double scale);

bool is_blank(const Image& page, const morvel::PixelBox& box);

// At which small print can be read, and large pages still be drawn.
double reading_scale(const pdfobj::PageFrame& frame);

// With its fields.
struct SeenPage {
    SeenPage(PdfiumDocument& document, std::size_t page, double scale);

    std::string words_in(const morvel::PixelBox& place) const;  // see read_as_seen()

    Image picture;
    std::vector<morvel::PrintedLine> lines;
    Image drawings;  // the picture without the letters
};

}  // namespace orvan::pdf

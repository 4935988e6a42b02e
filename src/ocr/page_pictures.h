#pragma once

#include <string>
#include <vector>

#include "base/geometry.h"
#include "base/image.h"
#include "pdf/engine.h"
#include "pdf/page_content.h"

namespace orvan::ocr {

struct PageKind {
    pdf::PageContentClass content = pdf::PageContentClass::Nothing;
    bool has_one_image = false;
    // Or anything else that lies on the content and would not move with it.
    bool has_annotations = false;

    bool is_scan() const {
        return content == pdf::PageContentClass::Images ||
               content == pdf::PageContentClass::ImagesWithInvisibleText;
    }
};

// In the order of the pages. Throws AppError when one does not exist.
std::vector<PageKind> find_page_kinds(pdf::Engine& engine, const std::string& document_id,
                                      const std::vector<std::uint16_t>& pages);

// A page as it is given to the recognition: without comments, form fields, headers and watermarks,
// which are no part of the scan.
struct PagePicture {
    Image image{};          // grey, or RGB
    Size page{};            // in points, as people see it
    int quarter_turns = 0;  // of the page, clockwise

    double scale() const { return image.width / page.width; }  // pixels to the point
};

PagePicture draw_page(pdf::Engine& engine, const std::string& document_id, std::uint16_t page,
                      bool in_colour);

}  // namespace orvan::ocr

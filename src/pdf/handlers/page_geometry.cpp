/*
 * Turns pages, crops them and puts earlier crops back, on the document's open PDFium pages. The
 * three entry points check their page indices first, then take a snapshot, and only then change a
 * page, so that an index beyond the end is refused while the document is still as it was. What
 * crop_pages answers is the list that restore_crops takes; the rotation in it is not used there.
 */
#include "page_geometry.h"

#include <algorithm>

#include "pdf/app_error.h"
#include "pdfobj/page_tree.h"

namespace orvan::pdf {

namespace {

void check_indices(EngineDocument& document, const std::vector<std::uint16_t>& indices) {
    for (const std::uint16_t index : indices) {
        if (index >= document.pdfium().page_count()) {
            throw AppError("Page index " + std::to_string(index) + " is out of range.");
        }
    }
}

Page load_page(EngineDocument& document, std::uint16_t index) {
    Page page = document.pdfium().load_page(index);
    if (!page) throw AppError("Page index out of range.");
    return page;
}

int quarter_turns(const Page& page) {
    const int turns = FPDFPage_GetRotation(page.get());
    // Whatever PDFium answers outside 0 to 3 counts as not turned, so callers may multiply by 90
    // and get 0 to 270.
    return turns < 0 || turns > 3 ? 0 : turns;
}

void set_crop(FPDF_PAGE page, const std::array<float, 4>& box) {
    // The corners may come in either order: the smaller values become left and bottom, the larger
    // ones right and top.
    FPDFPage_SetCropBox(page, std::min(box[0], box[2]), std::min(box[1], box[3]),
                        std::max(box[0], box[2]), std::max(box[1], box[3]));
}

}  // namespace

void rotate_pages(EngineDocument& document, const std::vector<std::uint16_t>& indices,
                  std::int32_t degrees) {
    check_indices(document, indices);
    if (!indices.empty()) document.snapshot();
    for (const std::uint16_t index : indices) {
        const Page page = load_page(document, index);
        // Held in 64 bits, so that adding any 32-bit number of degrees cannot overflow.
        const std::int64_t turned = quarter_turns(page) * 90;
        // The remainder of a negative number is negative in C++, hence the second round: a page at
        // 0 turned by -90 gives -90, then 270, which is three quarter turns.
        const std::int64_t angle = ((turned + degrees) % 360 + 360) % 360;
        FPDFPage_SetRotation(page.get(), angle % 90 == 0 ? static_cast<int>(angle / 90) : 0);
    }
}

std::vector<PriorCrop> crop_pages(EngineDocument& document,
                                  const std::vector<std::uint16_t>& indices,
                                  const MediaBoxFraction& visible) {
    check_indices(document, indices);
    std::vector<PriorCrop> previous;
    if (indices.empty()) return previous;

    // PDFium tells only the boxes that a page states itself, not those that it inherits.
    const auto objects = pdfobj::Document::open(document.snapshot());
    const std::vector<QPDFObjectHandle> pages = pdfobj::read_pages(objects);
    std::vector<std::array<float, 4>> boxes(pages.size());
    const auto numbers = [](const Rect& box) {
        return std::array{static_cast<float>(box.left), static_cast<float>(box.bottom),
                          static_cast<float>(box.right), static_cast<float>(box.top)};
    };
    std::vector<bool> cropped(pages.size());
    for (const std::uint16_t index : indices) {
        const Page page = load_page(document, index);
        const Rect media = pdfobj::media_box(pages.at(index));
        // The pages read from the snapshot do not learn of crops made in this loop. For a page
        // that is listed again, the box set the first time round is therefore its prior one.
        if (!cropped[index]) boxes[index] = numbers(pdfobj::visible_box(pages[index]));
        previous.push_back({index, boxes[index], quarter_turns(page) * 90});
        // The fractions count from the top left corner downwards, PDF points from the bottom
        // upwards. On a media box of 600 by 800 at the origin, x 0.1, y 0.25, width 0.5 and height
        // 0.5 give left 60, bottom 200, right 360 and top 600.
        boxes[index] = numbers(Rect{media.left + visible.x * media.width(),
                                    media.top - (visible.y + visible.height) * media.height(),
                                    media.left + (visible.x + visible.width) * media.width(),
                                    media.top - visible.y * media.height()}
                                   .normalised());
        cropped[index] = true;
        set_crop(page.get(), boxes[index]);
    }
    return previous;
}

void restore_crops(EngineDocument& document, const std::vector<PriorCrop>& crops) {
    // Loads each page once without changing it, so that a missing one throws before the first crop
    // is set.
    for (const PriorCrop& crop : crops)
        load_page(document, crop.index);
    if (!crops.empty()) document.snapshot();
    for (const PriorCrop& crop : crops)
        set_crop(load_page(document, crop.index).get(), crop.rect_pts);
}

}  // namespace orvan::pdf

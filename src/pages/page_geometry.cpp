/*
 * Turns and crops pages by writing their /Rotate and /CropBox entries through amend_objects. Every
 * index is compared with the page count before an edit begins, so that a wrong one among many
 * changes nothing. Cropping answers the box that each page showed before, in the form that
 * restore_crops takes to write it back.
 */
#include "page_geometry.h"

#include <algorithm>

#include "base/app_error.h"
#include "base/numbers.h"
#include "pdf/object_edit.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/structure/page_frame.h"

namespace orvan::pages {

namespace {

using Sides = std::array<float, 4>;  // left, bottom, right, top

void check_indices(pdf::EngineDocument& document, const std::vector<std::uint16_t>& indices) {
    for (const std::uint16_t index : indices) {
        if (index >= document.pdfium().page_count()) {
            throw AppError("Page index " + std::to_string(index) + " is out of range.");
        }
    }
}

Sides sides_of(const Rect& box) {
    return {static_cast<float>(box.left), static_cast<float>(box.bottom),
            static_cast<float>(box.right), static_cast<float>(box.top)};
}

// The corners may come in any order and are sorted: {300, 0, 100, 50} is written as [100 0 300
// 50].
void set_crop(QPDFObjectHandle page, const Sides& box) {
    QPDFObjectHandle sides = QPDFObjectHandle::newArray();
    for (const float side : {std::min(box[0], box[2]), std::min(box[1], box[3]),
                             std::max(box[0], box[2]), std::max(box[1], box[3])}) {
        std::string number;
        append_pdf_real(number, side);
        sides.appendItem(QPDFObjectHandle::newReal(number));
    }
    page.replaceKey("/CropBox", sides);
}

}  // namespace

void rotate_pages(pdf::EngineDocument& document, const std::vector<std::uint16_t>& indices,
                  std::int32_t degrees) {
    check_indices(document, indices);
    if (indices.empty()) return;
    pdf::amend_objects(
        document, "Could not rotate the page.", [&](const pdfobj::Document& objects) {
            std::vector<QPDFObjectHandle> pages = pdfobj::read_pages(objects);
            for (const std::uint16_t index : indices) {
                const std::int64_t turned = pdfobj::quarter_turns(pages[index]) * 90;
                // The remainder of a negative number is negative in C++, hence the second 360: an
                // upright page turned by -90 gives 270. Summed in 64 bits, so that no value of
                // `degrees` overflows.
                const std::int64_t angle = ((turned + degrees) % 360 + 360) % 360;
                // PDF allows only multiples of 90 here. Any other sum makes the page upright
                // instead of being rounded: 90 + 45 = 135 is written as 0.
                pages[index].replaceKey("/Rotate",
                                        QPDFObjectHandle::newInteger(angle % 90 == 0 ? angle : 0));
            }
        });
}

std::vector<PriorCrop> crop_pages(pdf::EngineDocument& document,
                                  const std::vector<std::uint16_t>& indices,
                                  const NormRect& visible) {
    check_indices(document, indices);
    std::vector<PriorCrop> previous;
    if (indices.empty()) {
        document.leave_unchanged();
        return previous;
    }
    pdf::amend_objects(document, "Could not crop the page.", [&](const pdfobj::Document& objects) {
        const std::vector<QPDFObjectHandle> pages = pdfobj::read_pages(objects);
        // Begins the answers anew, so that running this step again would not list a page twice.
        previous.clear();
        for (const std::uint16_t index : indices) {
            const QPDFObjectHandle& page = pages[index];
            // Must be noted before set_crop, which changes what visible_box() finds.
            previous.push_back(
                {index, sides_of(pdfobj::visible_box(page)), pdfobj::quarter_turns(page) * 90});
            // Measured against the media box and not the present crop, so a second crop does not
            // add to the first and can show more again.
            set_crop(page, sides_of(pdfobj::norm_rect_to_pdf(pdfobj::media_frame(page), visible)));
        }
    });
    return previous;
}

// Gives a page an explicit /CropBox even if it had none before; what it shows is the same. The
// rotation in each PriorCrop is not used.
void restore_crops(pdf::EngineDocument& document, const std::vector<PriorCrop>& crops) {
    if (crops.empty()) return document.leave_unchanged();
    for (const PriorCrop& crop : crops) {
        if (crop.index >= document.pdfium().page_count()) {
            throw AppError("Page index out of range.");
        }
    }
    pdf::amend_objects(document, "Could not restore the crop.",
                       [&](const pdfobj::Document& objects) {
                           const std::vector<QPDFObjectHandle> pages = pdfobj::read_pages(objects);
                           for (const PriorCrop& crop : crops)
                               set_crop(pages[crop.index], crop.rect_pts);
                       });
}

}  // namespace orvan::pages

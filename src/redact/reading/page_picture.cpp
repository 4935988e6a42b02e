/*
 * Draws pages into pixels and counts how far two small grey pictures differ besides their texts.
 * DrawnPage renders into a buffer of its own; PagePicture switches the texts off first and keeps
 * the result. Places that may differ have to be blackened with hide() in both pictures before
 * count_changes() compares them.
 */
#include "page_picture.h"

#include <algorithm>
#include <cmath>

#include "base/app_error.h"
#include "page_letters.h"

namespace orvan::redact {

namespace {

constexpr int visible = 64;  // of 255, between two greys

}  // namespace

DrawnPage::DrawnPage(const pdf::Page& page, Look look) : channels(look.has_colours ? 4 : 1) {
    constexpr double points_per_inch = 72;
    if (page) {
        const double across = pdf::FPDF_GetPageWidthF(page.get());
        const double up = pdf::FPDF_GetPageHeightF(page.get());
        // The smaller scale wins. At 43 dots per inch and at most 1000 pixels, a page of 595 by
        // 842 points gets 355 by 503, and one 2000 points long is held to 1000. The 1.0 keeps a
        // page without size from dividing by zero.
        const double scale = std::min(look.dots_per_inch / points_per_inch,
                                      look.longest_side / std::max({across, up, 1.0}));
        width = std::max(1, static_cast<int>(std::lround(across * scale)));
        height = std::max(1, static_cast<int>(std::lround(up * scale)));
    }
    // PDFium draws over what is there and paints no paper, so the white must come first.
    pixels.assign(static_cast<std::size_t>(width) * static_cast<std::size_t>(height) * channels,
                  0xFF);
    if (!page) return;
    constexpr int with_annotations = 1;
    // The bitmap draws straight into `pixels`, which must not be resized while it exists. Rows
    // follow each other without padding, as at() expects.
    const pdf::Bitmap bitmap(pdf::FPDFBitmap_CreateEx(
        width, height, look.has_colours ? pdf::FPDFBitmap_BGRA : pdf::FPDFBitmap_Gray,
        pixels.data(), width * static_cast<int>(channels)));
    if (!bitmap) throw AppError("Failed to render this page.");
    pdf::FPDF_RenderPageBitmap(bitmap.get(), page.get(), 0, 0, width, height, 0,
                               look.has_colours ? with_annotations : 0);
}

const pdf::Page& without_texts(const pdf::Page& page) {
    for_each_text(page,
                  [](pdf::FPDF_PAGEOBJECT text) { pdf::FPDFPageObj_SetIsActive(text, false); });
    return page;
}

// The texts go while the argument is worked out, so before the picture is drawn.
PagePicture::PagePicture(const pdf::Page& page, const pdfobj::PageFrame& frame)
    : frame_(frame), picture_(without_texts(page), {.dots_per_inch = 43, .longest_side = 1000}) {}

void PagePicture::hide(const Boxes& boxes) {
    constexpr int blurred = 2;  // pixels beside an edge
    for (const Rect& box : boxes) {
        const NormRect part = pdfobj::pdf_rect_to_norm(frame_, box);
        const auto pixel = [](double place, int size, int more) {
            // Clamped before the cast, as a box far off the page could overflow an int. At 355
            // pixels across, edges at 0.1 and 0.3 blacken pixels 33 to 108.
            const double at = std::clamp(place * size, -10.0, size + 10.0);
            return std::clamp(static_cast<int>(std::floor(at)) + more, 0, size);
        };
        const int left = pixel(part.x, picture_.width, -blurred);
        const int right = pixel(part.x + part.width, picture_.width, blurred + 1);
        const int bottom = pixel(part.y + part.height, picture_.height, blurred + 1);
        for (int y = pixel(part.y, picture_.height, -blurred); y < bottom; ++y) {
            // One byte for each pixel, which holds because this picture is always grey.
            const auto row =
                picture_.pixels.begin() + static_cast<std::ptrdiff_t>(y) * picture_.width;
            if (left < right) std::fill(row + left, row + right, std::uint8_t{0});
        }
    }
}

bool PagePicture::has_near(int x, int y, std::uint8_t value) const {
    int least = 255, most = 0;
    for (int ny = std::max(0, y - 1); ny <= std::min(picture_.height - 1, y + 1); ++ny) {
        for (int nx = std::max(0, x - 1); nx <= std::min(picture_.width - 1, x + 1); ++nx) {
            least = std::min<int>(least, picture_.at(nx, ny));
            most = std::max<int>(most, picture_.at(nx, ny));
        }
    }
    // Neighbours between 100 and 200 accept values from 36 to 264.
    return value >= least - visible && value <= most + visible;
}

std::size_t PagePicture::count_changes(const PagePicture& other) const {
    if (picture_.pixels.size() != other.picture_.pixels.size()) return picture_.pixels.size();
    std::size_t changes = 0;
    for (int y = 0; y < picture_.height; ++y) {
        for (int x = 0; x < picture_.width; ++x) {
            const std::uint8_t one = picture_.at(x, y), now = other.picture_.at(x, y);
            if (std::abs(one - now) <= visible) continue;
            // Both ways are needed. A line moved by one pixel is found beside its place in either
            // picture and doesn't count. A thin new one has white around it still, and only the
            // search for its black in the old picture tells.
            changes += !other.has_near(x, y, one) || !has_near(x, y, now);
        }
    }
    return changes;
}

}  // namespace orvan::redact

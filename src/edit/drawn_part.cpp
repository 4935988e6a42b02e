/*
 * Renders a part of a page in grey when the object is built, and then answers from that stored
 * copy how light its places are. Places are fractions of the whole page and go through pixels_of,
 * which keeps them within the rendered part. Later changes to the page's objects don't show in it.
 */
#include "drawn_part.h"

#include <algorithm>

#include "base/app_error.h"

namespace orvan::edit {

DrawnPart::DrawnPart(const pdf::Page& page, const NormRect& part) {
    constexpr double usual_scale = 2, longest_side = 4000;
    const double width = pdf::FPDF_GetPageWidthF(page.get());
    const double height = pdf::FPDF_GetPageHeightF(page.get());
    const double scale = std::min(usual_scale, longest_side / std::max(width, height));
    width_ = std::max(1, static_cast<int>(width * scale));
    height_ = std::max(1, static_cast<int>(height * scale));
    // The clamp in pixels_of needs bounds, so the whole page comes first and is then narrowed to
    // the part.
    part_ = {0, 0, width_ - 1, height_ - 1};
    part_ = pixels_of(part);
    const int rows = part_.bottom - part_.top + 1;
    shades_.assign(std::size_t(part_.width()) * rows, 0xFF);
    const pdf::Bitmap bitmap(pdf::FPDFBitmap_CreateEx(part_.width(), rows, pdf::FPDFBitmap_Gray,
                                                      shades_.data(), part_.width()));
    if (!bitmap) throw AppError("Failed to render this page.");
    // Negative offsets bring the part's corner to the start of the buffer, while the scale stays
    // that of the whole page.
    pdf::FPDF_RenderPageBitmap(bitmap.get(), page.get(), -part_.left, -part_.top, width_, height_,
                               0, 0);
}

DrawnPart::Pixels DrawnPart::pixels_of(const NormRect& place) const {
    const auto pixel = [](float at, int size, int first, int last) {
        return std::clamp(static_cast<int>(at * static_cast<float>(size)), first, last);
    };
    return {pixel(place.x, width_, part_.left, part_.right),
            pixel(place.y, height_, part_.top, part_.bottom),
            pixel(place.x + place.width, width_, part_.left, part_.right),
            pixel(place.y + place.height, height_, part_.top, part_.bottom)};
}

Bytes DrawnPart::shades_in(const NormRect& place) const {
    const Pixels pixels = pixels_of(place);
    Bytes shades;
    for (int y = pixels.top; y <= pixels.bottom; ++y) {
        // shades_ begins at the part's first pixel and not the page's, so the part's top and left
        // are taken off.
        const auto row = shades_.begin() + std::ptrdiff_t(y - part_.top) * part_.width();
        shades.insert(shades.end(), row + (pixels.left - part_.left),
                      row + (pixels.right - part_.left) + 1);
    }
    return shades;
}

NormRect DrawnPart::with_edges(const NormRect& place) const {
    const float x = 1.0F / width_, y = 1.0F / height_;
    return {place.x - x, place.y - y, place.width + 2 * x, place.height + 2 * y};
}

}  // namespace orvan::edit

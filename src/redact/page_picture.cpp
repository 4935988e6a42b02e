/*
 * Draws a page without its text as a small grey picture, one byte for each pixel. Boxes can then
 * be blackened, so that what lies in them no longer counts when two pictures treated alike are
 * compared. The comparison counts pixels that changed clearly, and not just by the shift of an
 * edge.
 */
#include "page_picture.h"

#include <algorithm>
#include <cmath>

#include "page_letters.h"

namespace orvan::redact {

namespace {

constexpr int visible = 64;  // of 255, between two greys

}  // namespace

// Switches off the text objects of the page it is given and leaves them so. A page of 600 by 800
// gives 360 by 480 pixels; one 2000 long is scaled by 0.5 to stay within 1000.
PagePicture::PagePicture(const pdf::Page& page, const pdfobj::PageFrame& frame) : frame_(frame) {
    constexpr double usual_scale = 0.6, most_pixels = 1000;
    const double longest = std::max({frame.width(), frame.height(), 1.0});
    const double scale = std::min(usual_scale, most_pixels / longest);
    if (!page) return;
    for_each_text(page,
                  [](pdf::FPDF_PAGEOBJECT text) { pdf::FPDFPageObj_SetIsActive(text, false); });
    width_ = std::max(1, static_cast<int>(std::lround(frame.width() * scale)));
    height_ = std::max(1, static_cast<int>(std::lround(frame.height() * scale)));
    pixels_.assign(static_cast<std::size_t>(width_) * static_cast<std::size_t>(height_), 0xFF);
    const pdf::Bitmap bitmap(
        pdf::FPDFBitmap_CreateEx(width_, height_, pdf::FPDFBitmap_Gray, pixels_.data(), width_));
    pdf::FPDF_RenderPageBitmap(bitmap.get(), page.get(), 0, 0, width_, height_, 0, 0);
}

void PagePicture::hide(const Boxes& boxes) {
    constexpr int blurred = 2;  // pixels beside an edge
    for (const Rect& box : boxes) {
        const NormRect part = pdfobj::pdf_rect_to_norm(frame_, box);
        // Clamped before the cast, since a place far off the page might not fit an int.
        const auto pixel = [](double place, int size, int more) {
            const double at = std::clamp(place * size, -10.0, size + 10.0);
            return std::clamp(static_cast<int>(std::floor(at)) + more, 0, size);
        };
        const int left = pixel(part.x, width_, -blurred);
        // One more than on the left, as the end is exclusive: 0.1 to 0.2 of 500 pixels fills 48 to
        // 102.
        const int right = pixel(part.x + part.width, width_, blurred + 1);
        const int bottom = pixel(part.y + part.height, height_, blurred + 1);
        for (int y = pixel(part.y, height_, -blurred); y < bottom; ++y) {
            const auto row = pixels_.begin() + static_cast<std::ptrdiff_t>(y) * width_;
            if (left < right) std::fill(row + left, row + right, std::uint8_t{0});
        }
    }
}

bool PagePicture::has_near(int x, int y, std::uint8_t value) const {
    int least = 255, most = 0;
    for (int ny = std::max(0, y - 1); ny <= std::min(height_ - 1, y + 1); ++ny) {
        for (int nx = std::max(0, x - 1); nx <= std::min(width_ - 1, x + 1); ++nx) {
            least = std::min<int>(least, at(nx, ny));
            most = std::max<int>(most, at(nx, ny));
        }
    }
    return value >= least - visible && value <= most + visible;
}

std::size_t PagePicture::count_changes(const PagePicture& other) const {
    if (pixels_.size() != other.pixels_.size()) return pixels_.size();
    std::size_t changes = 0;
    for (int y = 0; y < height_; ++y) {
        for (int x = 0; x < width_; ++x) {
            const std::uint8_t one = at(x, y), now = other.at(x, y);
            if (std::abs(one - now) <= visible) continue;
            // Each grey is sought around the same pixel of the other picture, and a miss either
            // way counts. An edge that moved by one pixel is found both ways.
            changes += !other.has_near(x, y, one) || !has_near(x, y, now);
        }
    }
    return changes;
}

}  // namespace orvan::redact

/*
 * Makes either a preview or a PDF out of the copied picture's bytes. The preview is decoded, laid
 * on white, brought to 480 pixels on its longer side and encoded as a PNG data address; the PDF is
 * built by ImageDocument from the original bytes. Image errors are turned into AppError on both
 * ways.
 */
#include "clipboard_picture.h"

#include <algorithm>
#include <cmath>

#include "base/app_error.h"
#include "image_pages.h"
#include "pdfobj/pictures/resample.h"
#include "temp_files.h"

namespace orvan::create {

namespace {

Image decode(const Bytes& picture) {
    try {
        return decode_image(picture);
    } catch (const ImageError&) {
        throw AppError("Could not read the clipboard image.");
    }
}

// As the page will show it.
void lay_on_white(Image& image) {
    if (image.channels != 4) return;
    for (std::size_t pixel = 0; pixel < image.pixels.size(); pixel += 4) {
        std::uint8_t* const values = &image.pixels[pixel];
        const int opacity = values[3];
        for (int i = 0; i < 3; ++i) {
            // Mixes each colour with white: 100 at opacity 128 becomes 255 - 155 * 128 / 255 =
            // 178. Opacity 0 gives 255, and 255 leaves the colour unchanged.
            values[i] = static_cast<std::uint8_t>(255 - (255 - values[i]) * opacity / 255);
        }
        values[3] = 255;
    }
}

Image enlarged(const Image& image, std::uint32_t width, std::uint32_t height) {
    Image large{width, height, image.channels, {}};
    large.pixels.reserve(std::size_t{width} * height * image.channels);
    for (std::uint64_t y = 0; y < height; ++y) {
        // Repeats the nearest source pixel without smoothing. The division has to come before the
        // multiplication by the width, so that `row` is the start of a whole row: from 2 rows to
        // 480, y = 239 still gives row 0 and y = 240 gives row 1.
        const std::uint64_t row = y * image.height / height * image.width;
        for (std::uint64_t x = 0; x < width; ++x) {
            const std::uint64_t pixel = (row + x * image.width / width) * image.channels;
            const auto begin = image.pixels.begin() + static_cast<std::ptrdiff_t>(pixel);
            large.pixels.insert(large.pixels.end(), begin, begin + image.channels);
        }
    }
    return large;
}

Image preview_of(const Image& image) {
    constexpr double longest_side = 480;
    // The smaller ratio keeps both sides within the limit: 1920 by 1080 gives 0.25, hence 480 by
    // 270.
    const double ratio = std::min(longest_side / image.width, longest_side / image.height);
    const auto side = [&](std::uint32_t length) {
        // A very thin picture would otherwise round to nothing: at 4800 by 2 the height comes to
        // 0.2.
        return static_cast<std::uint32_t>(std::max(1.0, std::round(length * ratio)));
    };
    const std::uint32_t width = side(image.width), height = side(image.height);
    return ratio < 1 ? pdfobj::scaled_down(image, width, height) : enlarged(image, width, height);
}

}  // namespace

std::optional<std::string> clipboard_image_preview(const std::optional<Bytes>& picture) {
    // Nothing copied simply means no preview, whereas the conversion below throws.
    if (!picture) return std::nullopt;
    Image image = decode(*picture);
    lay_on_white(image);
    const Image preview = preview_of(image);
    try {
        return "data:image/png;base64," + base64_encode(encode_png(preview.view()));
    } catch (const ImageError&) {
        throw AppError("Could not preview the clipboard image.");
    }
}

std::filesystem::path clipboard_image_to_pdf(const std::optional<Bytes>& picture) {
    if (!picture) throw AppError("No image on the clipboard.");
    ImageDocument document;
    try {
        document.add_file(*picture);
    } catch (const ImageError&) {
        throw AppError("Could not read the clipboard image.");
    }
    return store_temp_pdf(document.finish());
}

}  // namespace orvan::create

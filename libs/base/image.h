#pragma once

#include <functional>
#include <optional>
#include <stdexcept>

#include "bytes.h"

namespace orvan {

class ImageError : public std::runtime_error {
    using std::runtime_error::runtime_error;
};

// Pixels that lie in somebody else's buffer, as a renderer leaves them. The encoders take the
// first three channels of a four-channel view as RGB: pages are drawn on opaque white.
struct ImageView {
    std::uint32_t width = 0;
    std::uint32_t height = 0;
    std::uint32_t channels = 0;
    std::size_t stride = 0;  // bytes from one row to the next
    const std::uint8_t* pixels = nullptr;
    double dots_per_inch = 0;  // for the encoded file; 0 says nothing
};

// Rows of 8-bit samples without padding: 1 channel grey, 3 RGB, 4 RGBA.
struct Image {
    std::uint32_t width = 0;
    std::uint32_t height = 0;
    std::uint32_t channels = 0;
    Bytes pixels;

    ImageView view() const {
        return {width, height, channels, std::size_t{width} * channels, pixels.data()};
    }
};

// An RGB picture whose rows stand as PNG compresses them, each behind a byte that names its filter.
// Pages are drawn straight into it, which spares a copy of every one.
class PngCanvas {
  public:
    PngCanvas(std::uint32_t width, std::uint32_t height);  // white

    std::uint32_t width() const { return width_; }
    std::uint32_t height() const { return height_; }
    std::size_t stride() const { return std::size_t{width_} * 3 + 1; }
    std::uint8_t* pixels() { return rows_.data() + 1; }
    ImageView view() const {
        return {width_, height_, 3, stride(), rows_.data() + 1, dots_per_inch};
    }
    ByteView rows() const { return rows_; }

    double dots_per_inch = 0;  // as in ImageView

  private:
    std::uint32_t width_;
    std::uint32_t height_;
    Bytes rows_;
};

// Fast compression: the viewer asks for a page's PNG at every scroll.
Bytes encode_png(const PngCanvas& image);
Bytes encode_png(const ImageView& image);
Bytes encode_jpeg(const ImageView& image, int quality);
Bytes encode_tiff(const ImageView& image);

enum class ImageFormat { Png, Jpeg, Tiff, WebP, Bmp };

// What the first bytes say; a file name never counts.
std::optional<ImageFormat> image_format(ByteView file);

// Calls `use` for each picture that the file holds, with a file that begins with it: faxes and scans
// are TIFF files with a picture for each page. Throws ImageError.
void for_each_picture(ByteView file, const std::function<void(ByteView one)>& use);

// Decodes the file's first picture. Samples of 16 bits are reduced to 8, palettes and CMYK become
// RGB, transparency of any kind becomes RGBA. Throws ImageError, also for pictures whose pixels
// would take over 512 MiB.
Image decode_image(ByteView file);

}  // namespace orvan

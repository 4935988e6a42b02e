/*
 * Decodes PNG files from memory with libpng, one row at a time, into 8-bit grey, RGB or RGBA. The
 * reader gives libpng a pointer to itself, through which the callbacks find the remaining input
 * and the buffer for the error text. The header must be read first, as it settles the
 * transformations that the size of the image and the number of passes depend on.
 */
#include <png.h>

#include <csetjmp>
#include <cstring>

#include "decoders.h"

namespace orvan::images {

namespace {

// libpng leaves a failure by longjmp. Each method that calls it sets its own return point and
// holds nothing with a destructor meanwhile.
class PngReader {
  public:
    explicit PngReader(ByteView file) : rest_(file) {
        png_ = png_create_read_struct(PNG_LIBPNG_VER_STRING, this, fail, ignore_warning);
        info_ = png_ ? png_create_info_struct(png_) : nullptr;
        if (!info_) {
            // The destructor doesn't run when a constructor throws, so this cleans up by hand;
            // png_ may be null here.
            png_destroy_read_struct(&png_, nullptr, nullptr);
            throw ImageError("out of memory");
        }
        png_set_read_fn(png_, this, read);
    }
    ~PngReader() { png_destroy_read_struct(&png_, &info_, nullptr); }
    PngReader(const PngReader&) = delete;
    PngReader& operator=(const PngReader&) = delete;

    // Asks for 8-bit samples in one of the forms of Image.
    void read_header() {
        if (setjmp(png_jmpbuf(png_))) throw ImageError(problem_);
        png_read_info(png_, info_);
        // Turns palettes into RGB, grey of fewer than 8 bits into 8, and a transparent colour into
        // an alpha channel.
        png_set_expand(png_);
        png_set_scale_16(png_);
        const bool transparent = png_get_color_type(png_, info_) & PNG_COLOR_MASK_ALPHA ||
                                 png_get_valid(png_, info_, PNG_INFO_tRNS);
        // Image has no form for grey with alpha, so such pictures become RGBA.
        if (transparent) png_set_gray_to_rgb(png_);
        passes_ = png_set_interlace_handling(png_);
        // Makes the info describe the rows after these changes; room() takes the number of
        // channels from it.
        png_read_update_info(png_, info_);
    }

    Image room() const {
        return make_image(png_get_image_width(png_, info_), png_get_image_height(png_, info_),
                          png_get_channels(png_, info_));
    }

    void read_pixels(Image& image) {
        if (setjmp(png_jmpbuf(png_))) throw ImageError(problem_);
        const std::size_t stride = std::size_t{image.width} * image.channels;
        // An interlaced picture takes 7 passes over the same rows, each adding pixels to what the
        // earlier ones left there, so the rows must be kept in between.
        for (int pass = 0; pass < passes_; ++pass) {
            for (std::uint32_t y = 0; y < image.height; ++y) {
                png_read_row(png_, image.pixels.data() + y * stride, nullptr);
            }
        }
    }

  private:
    static PngReader& self(png_structp png) {
        return *static_cast<PngReader*>(png_get_error_ptr(png));
    }
    [[noreturn]] static void fail(png_structp png, png_const_charp text) {
        // The last byte is never written and stays 0, so a text that is too long is cut but still
        // ends.
        std::strncpy(self(png).problem_, text, sizeof problem_ - 1);
        png_longjmp(png, 1);
    }
    static void ignore_warning(png_structp, png_const_charp) {}
    static void read(png_structp png, png_bytep out, std::size_t count) {
        ByteView& rest = self(png).rest_;
        // png_error doesn't return, so nothing is copied beyond the end of the input.
        if (count > rest.size()) png_error(png, "the file is cut off");
        std::memcpy(out, rest.data(), count);
        rest = rest.subspan(count);
    }

    ByteView rest_;
    png_structp png_ = nullptr;
    png_infop info_ = nullptr;
    int passes_ = 1;
    char problem_[128] = {};
};

}  // namespace

Image decode_png(ByteView file) {
    PngReader reader(file);
    reader.read_header();
    Image image = reader.room();
    reader.read_pixels(image);
    return image;
}

}  // namespace orvan::images

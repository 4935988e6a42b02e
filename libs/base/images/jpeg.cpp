/*
 * Reads and writes JPEG files in memory through libjpeg, with one class for each direction that
 * owns the library's state. Failures in the library jump back to the return point of the method
 * that called it, which turns them into ImageError. Decoding reads the header first, makes room
 * for the size found there, and only then reads the pixels. Four-channel samples are either passed
 * on as CMYK or turned into RGB by decode_jpeg.
 */
#include "jpeg.h"

#include <jerror.h>

#include <cmath>
#include <cstdlib>

#include "decoders.h"
#include "jpeg_errors.h"

namespace orvan::images {

namespace {

// A few kilobytes can hold thousands of scans that each go over the whole picture.
constexpr int max_scans = 500;

// The order of calls is read_header, then header and has_adobe_marker, then read_pixels, then
// was_whole. The library's struct points at the errors and progress members, so the object must
// stay where it is and can't be copied.
class JpegReader {
  public:
    explicit JpegReader(ByteView file) : file_(file) {
        jpeg_.err = &errors_;
        // setjmp returns a second time, with 1, when the library fails; the throw then happens in
        // this frame instead of inside C code. A return point is valid only until its method
        // returns, so every method that can fail sets a new one.
        if (setjmp(errors_.return_point)) throw ImageError(errors_.problem);
        jpeg_create_decompress(&jpeg_);
        progress_.progress_monitor = watch_scans;
        jpeg_.progress = &progress_;
    }
    ~JpegReader() { jpeg_destroy_decompress(&jpeg_); }
    JpegReader(const JpegReader&) = delete;
    JpegReader& operator=(const JpegReader&) = delete;

    void read_header(std::uint32_t eighths) {
        if (setjmp(errors_.return_point)) throw ImageError(errors_.problem);
        jpeg_mem_src(&jpeg_, file_.data(), file_.size());
        jpeg_read_header(&jpeg_, TRUE);
        // The library turns YCCK into CMYK by itself, but not into RGB.
        if (jpeg_.num_components == 4) jpeg_.out_color_space = JCS_CMYK;
        jpeg_.scale_num = eighths;
        jpeg_.scale_denom = 8;
        // Works out the output size without starting to decode, so that header() can answer before
        // there is any room for pixels.
        jpeg_calc_output_dimensions(&jpeg_);
    }

    JpegHeader header() const {
        return {jpeg_.output_width, jpeg_.output_height,
                static_cast<std::uint32_t>(jpeg_.out_color_components)};
    }

    // The image must have the size and channels that header() gave, since rows are written
    // straight into it.
    void read_pixels(Image& image) {
        if (setjmp(errors_.return_point)) throw ImageError(errors_.problem);
        jpeg_start_decompress(&jpeg_);
        const std::size_t stride = std::size_t{image.width} * image.channels;
        while (jpeg_.output_scanline < jpeg_.output_height) {
            // jpeg_read_scanlines moves output_scanline on, which ends the loop.
            JSAMPROW row = image.pixels.data() + jpeg_.output_scanline * stride;
            jpeg_read_scanlines(&jpeg_, &row, 1);
        }
    }

    // Asked last.
    bool was_whole() {
        // A failure at the very end counts as damage and isn't thrown, because the pixels have
        // been read by then.
        if (setjmp(errors_.return_point)) return false;
        jpeg_finish_decompress(&jpeg_);
        return errors_.num_warnings == 0;
    }

    bool has_adobe_marker() const { return jpeg_.saw_Adobe_marker; }

  private:
    static void watch_scans(j_common_ptr jpeg) {
        const int scan = reinterpret_cast<j_decompress_ptr>(jpeg)->input_scan_number;
        // ERREXIT ends in JpegErrors::fail, so this leaves through the return point of the method
        // that is running.
        if (scan > max_scans) ERREXIT(jpeg, JERR_BAD_PROGRESSION);
    }

    ByteView file_;
    jpeg_decompress_struct jpeg_{};
    JpegErrors errors_;
    jpeg_progress_mgr progress_{};
};

// The library allocates the output with malloc and stores it in data_. The destructor frees it, so
// the view that write() returns is valid only as long as the writer.
class JpegWriter {
  public:
    JpegWriter() {
        jpeg_.err = &errors_;
        if (setjmp(errors_.return_point)) throw ImageError(errors_.problem);
        jpeg_create_compress(&jpeg_);
    }
    ~JpegWriter() {
        jpeg_destroy_compress(&jpeg_);
        std::free(data_);
    }
    JpegWriter(const JpegWriter&) = delete;
    JpegWriter& operator=(const JpegWriter&) = delete;

    ByteView write(const ImageView& image, const JpegSettings& settings) {
        if (setjmp(errors_.return_point)) throw ImageError(errors_.problem);
        jpeg_mem_dest(&jpeg_, &data_, &size_);
        jpeg_.image_width = image.width;
        jpeg_.image_height = image.height;
        jpeg_.input_components = static_cast<int>(image.channels);
        jpeg_.in_color_space = colors_of(image, settings);
        jpeg_set_defaults(&jpeg_);
        if (jpeg_.in_color_space == JCS_CMYK &&
            settings.four_channels == JpegSettings::FourChannels::CmykWithAdobeMarker) {
            // YCCK has to be chosen after jpeg_set_defaults, which would otherwise set the colour
            // space back to plain CMYK.
            jpeg_set_colorspace(&jpeg_, JCS_YCCK);
        }
        // The library also turns the marker on for plain CMYK. Readers would then take the samples
        // for inverted ones, so it is written with YCCK only.
        jpeg_.write_Adobe_marker = jpeg_.jpeg_color_space == JCS_YCCK;
        jpeg_set_quality(&jpeg_, settings.quality, TRUE);
        if (settings.smallest) {
            jpeg_.optimize_coding = TRUE;
            jpeg_simple_progression(&jpeg_);
        }
        if (image.dots_per_inch > 0) {
            jpeg_.density_unit = 1;  // inches
            const double down = settings.vertical_dots_per_inch;
            jpeg_.X_density = static_cast<UINT16>(std::lround(image.dots_per_inch));
            // Without a vertical value of its own, the picture gets the same density both ways.
            jpeg_.Y_density = down > 0 ? static_cast<UINT16>(std::lround(down)) : jpeg_.X_density;
        }
        jpeg_start_compress(&jpeg_, TRUE);
        while (jpeg_.next_scanline < jpeg_.image_height) {
            // The library's row type isn't const, though it only reads here. Rows are `stride`
            // bytes apart, which may be more than their pixels take.
            auto* row = const_cast<JSAMPROW>(image.pixels + jpeg_.next_scanline * image.stride);
            jpeg_write_scanlines(&jpeg_, &row, 1);
        }
        jpeg_finish_compress(&jpeg_);
        return {data_, size_};
    }

  private:
    static J_COLOR_SPACE colors_of(const ImageView& image, const JpegSettings& settings) {
        if (image.channels == 1) return JCS_GRAYSCALE;
        if (image.channels == 3) return JCS_RGB;
        const bool rgb = settings.four_channels == JpegSettings::FourChannels::RgbUnused;
        return rgb ? JCS_EXT_RGBX : JCS_CMYK;
    }

    jpeg_compress_struct jpeg_{};
    JpegErrors errors_;
    unsigned char* data_ = nullptr;
    unsigned long size_ = 0;
};

// Works in place: three bytes are written for four read, so the output never overtakes the input.
// The flip makes 255 mean no ink in both kinds of file. Without the marker, an ink of 55 and a
// black of 128 become 200 and 127, and the result is (200 * 127 + 127) / 255 = 100.
void rgb_from_cmyk(JpegSamples& jpeg) {
    Image& image = jpeg.image;
    const int flip = jpeg.has_adobe_marker ? 0 : 255;
    const std::uint8_t* in = image.pixels.data();
    std::uint8_t* out = image.pixels.data();
    for (std::size_t count = image.pixels.size() / 4; count > 0; --count, in += 4) {
        const int light = in[3] ^ flip;
        for (int i = 0; i < 3; ++i) {
            *out++ = static_cast<std::uint8_t>(((in[i] ^ flip) * light + 127) / 255);
        }
    }
    image.channels = 3;
    image.pixels.resize(image.pixels.size() / 4 * 3);
}

}  // namespace

JpegHeader read_jpeg_header(ByteView file) {
    JpegReader reader(file);
    reader.read_header(8);
    return reader.header();
}

JpegSamples decode_jpeg_samples(ByteView file, std::uint32_t eighths) {
    JpegReader reader(file);
    reader.read_header(eighths);
    const auto [width, height, channels] = reader.header();
    JpegSamples jpeg{make_image(width, height, channels), reader.has_adobe_marker()};
    reader.read_pixels(jpeg.image);
    jpeg.is_whole = reader.was_whole();
    return jpeg;
}

Bytes encode_jpeg(const ImageView& image, const JpegSettings& settings) {
    JpegWriter writer;
    const ByteView file = writer.write(image, settings);
    // Copied, as the writer frees its buffer on return.
    return Bytes(file.begin(), file.end());
}

Image decode_jpeg(ByteView file) {
    // Whether the data was whole isn't passed on here; decode_jpeg_samples tells it.
    JpegSamples jpeg = decode_jpeg_samples(file);
    if (jpeg.image.channels == 4) rgb_from_cmyk(jpeg);
    return std::move(jpeg.image);
}

}  // namespace orvan::images

#include <tiffio.h>

#include <algorithm>
#include <cstdarg>
#include <cstdio>
#include <cstring>
#include <memory>

#include "decoders.h"

namespace orvan::images {

namespace {

// A TIFF file in memory, read through libtiff's client functions.
class TiffReader {
  public:
    explicit TiffReader(ByteView file) : file_(file) {
        const std::unique_ptr<TIFFOpenOptions, decltype(&TIFFOpenOptionsFree)> options(
            TIFFOpenOptionsAlloc(), TIFFOpenOptionsFree);
        TIFFOpenOptionsSetMaxSingleMemAlloc(options.get(), 512 << 20);
        TIFFOpenOptionsSetErrorHandlerExtR(options.get(), note_error, this);
        TIFFOpenOptionsSetWarningHandlerExtR(
            options.get(), [](TIFF*, void*, const char*, const char*, va_list) { return 1; },
            nullptr);
        tiff_ = TIFFClientOpenExt("picture", "r", this, read, write, seek, close, size, map, unmap,
                                  options.get());
        if (!tiff_) throw ImageError(problem_);
    }
    ~TiffReader() { TIFFClose(tiff_); }
    TiffReader(const TiffReader&) = delete;
    TiffReader& operator=(const TiffReader&) = delete;

    template <typename T>
    T field(std::uint32_t tag) const {
        T value{};
        TIFFGetFieldDefaulted(tiff_, tag, &value);
        return value;
    }

    bool transparent() const {
        std::uint16_t count = 0;
        std::uint16_t* kinds = nullptr;
        TIFFGetFieldDefaulted(tiff_, TIFFTAG_EXTRASAMPLES, &count, &kinds);
        return count > 0 && kinds[0] != EXTRASAMPLE_UNSPECIFIED;
    }

    void read_rgba(Image& image) {
        // Whether the file is cut off in the middle shows only when libtiff stops at errors.
        constexpr int stop_on_error = 1;
        if (!TIFFReadRGBAImageOriented(tiff_, image.width, image.height,
                                       reinterpret_cast<std::uint32_t*>(image.pixels.data()),
                                       ORIENTATION_TOPLEFT, stop_on_error)) {
            throw ImageError(problem_);
        }
    }

  private:
    static TiffReader& self(thandle_t handle) { return *static_cast<TiffReader*>(handle); }

    static int note_error(TIFF*, void* reader, const char*, const char* format, va_list values) {
        char* text = self(reader).problem_;
        std::vsnprintf(text, sizeof problem_, format, values);
        return 1;
    }
    static tmsize_t read(thandle_t handle, void* out, tmsize_t count) {
        TiffReader& reader = self(handle);
        const std::size_t begin = std::min<std::size_t>(reader.position_, reader.file_.size());
        const std::size_t there =
            std::min(static_cast<std::size_t>(count), reader.file_.size() - begin);
        std::memcpy(out, reader.file_.data() + begin, there);
        reader.position_ = begin + there;
        return static_cast<tmsize_t>(there);
    }
    static tmsize_t write(thandle_t, void*, tmsize_t) { return 0; }
    static toff_t seek(thandle_t handle, toff_t offset, int from) {
        TiffReader& reader = self(handle);
        if (from == SEEK_CUR) offset += reader.position_;
        if (from == SEEK_END) offset += reader.file_.size();
        return reader.position_ = offset;
    }
    static int close(thandle_t) { return 0; }
    static toff_t size(thandle_t handle) { return self(handle).file_.size(); }
    static int map(thandle_t handle, void** data, toff_t* length) {
        TiffReader& reader = self(handle);
        *data = const_cast<std::uint8_t*>(reader.file_.data());  // libtiff only reads it
        *length = reader.file_.size();
        return 1;
    }
    static void unmap(thandle_t, void*, toff_t) {}

    ByteView file_;
    toff_t position_ = 0;
    TIFF* tiff_ = nullptr;
    char problem_[256] = "the file is damaged";
};

// libtiff answers colours multiplied by their opacity.
void divide_by_alpha(Image& image) {
    for (std::size_t i = 0; i < image.pixels.size(); i += 4) {
        std::uint8_t* pixel = image.pixels.data() + i;
        const int alpha = pixel[3];
        if (alpha == 0 || alpha == 255) continue;
        for (int c = 0; c < 3; ++c) {
            pixel[c] =
                static_cast<std::uint8_t>(std::min(255, (pixel[c] * 255 + alpha / 2) / alpha));
        }
    }
}

void keep_channels(Image& image, std::uint32_t channels) {
    const std::size_t count = image.pixels.size() / 4;
    for (std::size_t i = 0; i < count; ++i) {
        std::copy_n(image.pixels.data() + i * 4, channels, image.pixels.data() + i * channels);
    }
    image.pixels.resize(count * channels);
    image.channels = channels;
}

}  // namespace

Image decode_tiff(ByteView file) {
    TiffReader reader(file);
    Image image = make_image(reader.field<std::uint32_t>(TIFFTAG_IMAGEWIDTH),
                             reader.field<std::uint32_t>(TIFFTAG_IMAGELENGTH), 4);
    reader.read_rgba(image);
    if (reader.transparent()) {
        divide_by_alpha(image);
        return image;
    }
    const auto photometric = reader.field<std::uint16_t>(TIFFTAG_PHOTOMETRIC);
    const bool grey =
        photometric == PHOTOMETRIC_MINISBLACK || photometric == PHOTOMETRIC_MINISWHITE;
    keep_channels(image, grey ? 1 : 3);
    return image;
}

}  // namespace orvan::images

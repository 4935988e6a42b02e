#pragma once

#include <tiffio.h>

#include "../image.h"

namespace orvan::images {

// A TIFF file in memory under libtiff's functions. Its complaints go into error(), not to the
// terminal.
class TiffFile {
  public:
    TiffFile();                         // an empty file to write
    explicit TiffFile(ByteView bytes);  // to read; looks into the given bytes
    ~TiffFile();
    TiffFile(const TiffFile&) = delete;
    TiffFile& operator=(const TiffFile&) = delete;

    TIFF* get() const { return tiff_; }
    ImageError error() const { return ImageError(problem_); }

    // Writes what is still missing and hands over the file.
    Bytes finish();

    template <typename T>
    T field(std::uint32_t tag) const {
        T value{};
        TIFFGetFieldDefaulted(tiff_, tag, &value);
        return value;
    }

  private:
    void open(const char* mode);
    static TiffFile& self(thandle_t handle) { return *static_cast<TiffFile*>(handle); }
    static int note_error(TIFF*, void* file, const char*, const char* format, va_list values);
    static tmsize_t read(thandle_t handle, void* out, tmsize_t count);
    static tmsize_t write(thandle_t handle, void* data, tmsize_t count);
    static toff_t seek(thandle_t handle, toff_t offset, int from);
    static toff_t size(thandle_t handle) { return self(handle).bytes().size(); }

    ByteView bytes() const { return written_.empty() ? given_ : ByteView(written_); }

    ByteView given_;
    Bytes written_;
    toff_t position_ = 0;
    TIFF* tiff_ = nullptr;
    char problem_[256] = "the TIFF data is damaged";
};

}  // namespace orvan::images

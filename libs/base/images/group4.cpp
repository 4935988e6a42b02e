/*
 * Lets libtiff write a complete TIFF file with a single group 4 strip, then cuts the bare data of
 * that strip out of it.
 */
#include "group4.h"

#include "tiff_file.h"

namespace orvan::images {

Bytes encode_group4(ByteView rows, std::uint32_t width, std::uint32_t height) {
    TiffFile file;
    TIFFSetField(file.get(), TIFFTAG_IMAGEWIDTH, width);
    TIFFSetField(file.get(), TIFFTAG_IMAGELENGTH, height);
    // All rows go into one strip, so that strip 0 is the whole picture.
    TIFFSetField(file.get(), TIFFTAG_ROWSPERSTRIP, height);
    TIFFSetField(file.get(), TIFFTAG_BITSPERSAMPLE, 1);
    TIFFSetField(file.get(), TIFFTAG_SAMPLESPERPIXEL, 1);
    TIFFSetField(file.get(), TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_MINISWHITE);
    TIFFSetField(file.get(), TIFFTAG_COMPRESSION, COMPRESSION_CCITTFAX4);
    Bytes data(rows.begin(), rows.end());  // libtiff may change what it is given
    if (TIFFWriteEncodedStrip(file.get(), 0, data.data(), static_cast<tmsize_t>(data.size())) < 0 ||
        !TIFFFlushData(file.get())) {
        throw file.error();
    }
    // Asked after the flush, when the strip has been written and its place and size are known.
    const std::size_t begin = TIFFGetStrileOffset(file.get(), 0);
    const std::size_t size = TIFFGetStrileByteCount(file.get(), 0);
    const Bytes tiff = file.finish();
    // Checked by subtraction, since begin + size could overflow.
    if (begin > tiff.size() || size > tiff.size() - begin) throw file.error();
    return Bytes(tiff.begin() + static_cast<std::ptrdiff_t>(begin),
                 tiff.begin() + static_cast<std::ptrdiff_t>(begin + size));
}

}  // namespace orvan::images

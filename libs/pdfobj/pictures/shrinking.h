#pragma once

#include "picture.h"

namespace orvan::pdfobj {

struct ImageTarget {
    PixelSize size;  // the most pixels that its place in the document needs
    int jpeg_quality = 75;
    Jpeg2000Decoder jpeg2000 = {};
};

// The image with no more pixels than wanted, in the form that takes the least room; none when that
// would not be clearly smaller than the image is, or would harm it.
std::optional<PackedStream> shrink_image(const PackedStream& image, const ImageTarget& target);

// Images of black and white only, masks among them, keep every pixel and become CCITT group 4
// data; none when that is not smaller.
std::optional<PackedStream> shrink_bilevel(const PackedStream& image);

// Without any loss: samples of 8 bits often take less room when each is written as its difference
// from its neighbours. None for other images.
std::optional<PackedStream> repack_samples(const PackedStream& image);

bool is_bilevel(const QpdfEntries& image);

}  // namespace orvan::pdfobj

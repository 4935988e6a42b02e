#pragma once

#include <optional>

#include "pdfobj/pictures/picture.h"
#include "pdfobj/pictures/stored_samples.h"

namespace orvan::pdf {

// The samples of a JPEG 2000 picture, decoded by a copy of this process: an evil one harms only
// that. None for pictures that PDFium cannot read, or not in time. For who works in a copy already
// (see Engine::work_apart), on any of its threads.
std::optional<Image> decode_jpeg2000(const pdfobj::Jpeg2000& picture);

// The same for an image in any format, in shades of grey or in red, green and blue, without what
// its masks make of it.
std::optional<Image> decode_as_seen(QPDFObjectHandle image);

// The samples of a black-and-white image in one of the formats of faxes and scanners, without what
// the image makes of them. None for other images, and where nothing can be read.
std::optional<pdfobj::StoredSamples> read_fax_samples(QPDFObjectHandle image);

}  // namespace orvan::pdf

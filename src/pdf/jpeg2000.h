#pragma once

#include <optional>

#include "pdfobj/pictures/picture.h"

namespace orvan::pdf {

// The samples of a JPEG 2000 picture, decoded by a copy of this process: an evil one harms only
// that. None for pictures that PDFium cannot read, or not in time. For who works in a copy already
// (see Engine::work_apart), on any of its threads.
std::optional<Image> decode_jpeg2000(const pdfobj::Jpeg2000& picture);

// The same for an image in any format, in shades of grey or in red, green and blue, without what
// its masks make of it.
std::optional<Image> decode_as_seen(QPDFObjectHandle image);

}  // namespace orvan::pdf

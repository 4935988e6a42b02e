#pragma once

#include "../stream_packing.h"
#include "base/image.h"

namespace orvan::pdfobj {

// Deflates samples of 8 bits, with the predictors of PNG where these help.
void pack_rows(PackedStream& stream, const Image& samples);

// About the size that pack_rows would come to, in a fraction of its time.
std::size_t estimated_size(const Image& samples);

}  // namespace orvan::pdfobj

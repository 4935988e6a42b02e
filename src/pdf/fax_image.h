#pragma once

#include "pdfobj/pictures/stored_samples.h"

namespace orvan::pdf {

// The samples of a black-and-white image in one of the formats of faxes and scanners, as whoever
// draws the page reads them. None for other images, and where nothing can be read. Engine thread
// only.
std::optional<pdfobj::StoredSamples> read_fax_samples(const pdfobj::PackedStream& image,
                                                      pdfobj::PixelSize size);

}  // namespace orvan::pdf

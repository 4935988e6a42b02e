#pragma once

#include <span>
#include <vector>

#include "morvel/changes/page_pictures.h"

namespace orvan::pdf {

// The words of a scan in and around these places that nobody could take for numbers, as letters
// that say no more than that.
std::vector<morvel::PrintedLine> scanned_words(const morvel::PartOfPage& page,
                                               std::span<const morvel::PixelBox> places);

}  // namespace orvan::pdf

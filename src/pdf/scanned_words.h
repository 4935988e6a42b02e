#pragma once

#include <span>
#include <vector>

#include "altered_print.h"

namespace orvan::pdf {

// The words of a scan in and around these places that nobody could take for numbers, as points:
// people may write there.
std::vector<morvel::PrintedLine> scanned_words(const PrintedPart& page,
                                               std::span<const morvel::PixelBox> places);

}  // namespace orvan::pdf

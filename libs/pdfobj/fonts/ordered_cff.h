#pragma once

#include <optional>
#include <string>
#include <vector>

#include "base/bytes.h"
#include "letter_extremes.h"

namespace orvan::pdfobj {

// CFF data with these glyphs in this order, the first of them number 0, and behind them those that
// accented letters are made of. Those of a font with CIDs get `cids`, or their new numbers where
// there are none. The others get `names`, where an empty one stands for the old name. `box` is
// around these glyphs. Nothing in the result tells of others. None for damaged data.
std::optional<Bytes> ordered_cff(ByteView data, const std::vector<std::uint32_t>& glyphs,
                                 const std::vector<std::string>& names,
                                 const std::vector<std::uint32_t>& cids, const LetterBox& box);

// Takes the box around its letters out of CFF data, in place. Without one, viewers assume nothing.
void drop_cff_box(Bytes& data);

}  // namespace orvan::pdfobj

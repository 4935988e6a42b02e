#pragma once

#include <map>
#include <optional>
#include <vector>

#include "base/bytes.h"
#include "letter_extremes.h"

namespace orvan::pdfobj {

// Places in the order of the glyphs, by codes or characters.
using CodePlaces = std::map<std::uint32_t, std::uint32_t>;

// A TrueType program with these glyphs in this order, the first of them number 0, and behind them
// what they are put together from. `codes` are those of fonts with single-byte codes, written as in
// fonts for symbols, which all viewers read alike; `characters` are the program's own. Nothing in
// it tells of other glyphs. None for a damaged program.
std::optional<Bytes> ordered_true_type(ByteView program, std::vector<std::uint32_t> glyphs,
                                       const CodePlaces& codes, const CodePlaces& characters,
                                       const LetterBox& box);

}  // namespace orvan::pdfobj

#pragma once

#include <map>
#include <optional>
#include <vector>

#include "base/bytes.h"

namespace orvan::pdfobj {

// A TrueType program with these glyphs in this order, the first of them number 0, and behind them
// what they are put together from. `codes` lead to places in that order, for fonts with
// single-byte codes: as in fonts for symbols, which all viewers read alike. Nothing in it tells of
// other glyphs. None for a damaged program.
std::optional<Bytes> ordered_true_type(ByteView program, std::vector<std::uint32_t> glyphs,
                                       const std::map<std::uint8_t, std::uint32_t>& codes);

}  // namespace orvan::pdfobj

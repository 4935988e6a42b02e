#pragma once

#include <map>
#include <optional>
#include <string>

#include "base/bytes.h"
#include "letter_extremes.h"

namespace orvan::pdfobj {

struct Type1Program {
    Bytes data;
    std::size_t lengths[3] = {};  // of its parts: in the clear, encrypted, and what ends it
};

// A Type 1 program with the glyphs that `names` has, and those that they are put together from, in
// the order of their new names: new names by old ones. `box` is around them. Nothing in it tells of
// others. None for a damaged program.
std::optional<Type1Program> ordered_type1(ByteView program,
                                          const std::map<std::string, std::string>& names,
                                          const LetterBox& box);

}  // namespace orvan::pdfobj

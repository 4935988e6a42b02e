#pragma once

#include <cstdint>
#include <set>
#include <vector>

#include "../document.h"
#include "base/bytes.h"

namespace orvan::pdfobj {

// How one font dictionary uses its embedded program.
struct FontUse {
    QPDFObjectHandle font;
    const std::vector<bool>& codes;  // of the text that is shown
};

struct UsedGlyphs {
    std::set<std::uint32_t> glyphs;
    // The document names glyphs by their numbers; otherwise by what the program itself says.
    bool by_number = false;
    // Codes lead to glyphs through the program's character maps and glyph names.
    bool by_character_maps = false;
};

// The glyphs of the program that the text shows. None where the way from codes to glyphs is not
// certain, so that the program has to stay whole.
std::optional<UsedGlyphs> used_glyphs(ByteView program, const std::vector<FontUse>& uses);

}  // namespace orvan::pdfobj

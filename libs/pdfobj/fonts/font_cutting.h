#pragma once

#include "font_glyphs.h"

namespace orvan::pdfobj {

// A font program with these glyphs only: TrueType, OpenType or bare CFF data, as it came. None when
// the font cannot be cut or the glyphs would not look exactly the same.
std::optional<Bytes> cut_font(ByteView program, const UsedGlyphs& used);

}  // namespace orvan::pdfobj

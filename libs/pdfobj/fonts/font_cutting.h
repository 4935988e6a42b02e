#pragma once

#include "font_glyphs.h"

namespace orvan::pdfobj {

// Whether anybody may find out about the letters that a font has lost. Where they are secret, what
// the program says of all its letters together follows those that are left, by which some viewers
// place them a hair's breadth elsewhere.
enum class LostLetters { Known, Secret };

// A font program with these glyphs only: TrueType, OpenType or bare CFF data, as it came. None when
// the font cannot be cut or the glyphs would not look exactly the same.
std::optional<Bytes> cut_font(ByteView program, const UsedGlyphs& used,
                              LostLetters lost = LostLetters::Known);

}  // namespace orvan::pdfobj

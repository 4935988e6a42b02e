#pragma once

#include "font_face.h"
#include "font_glyphs.h"

namespace orvan::pdfobj {

// A "cmap" table with all the maps of the face, down to the used glyphs. Fonts with single-byte
// codes are read through whichever of their maps a viewer prefers.
Bytes cut_character_maps(const FontFace& face, const UsedGlyphs& used);

}  // namespace orvan::pdfobj

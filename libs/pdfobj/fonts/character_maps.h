#pragma once

#include <map>

#include "font_face.h"
#include "font_glyphs.h"

namespace orvan::pdfobj {

// One map of characters to glyphs, as such a table has them: format 4, with a segment for each.
Bytes make_character_map(const std::map<std::uint32_t, std::uint32_t>& characters);

// What each map of the face says of the used glyphs.
std::vector<FontFace::Map> used_characters(const FontFace& face, const UsedGlyphs& used);

// A "cmap" table with all the maps of the face, down to the used glyphs. Fonts with single-byte
// codes are read through whichever of their maps a viewer prefers.
Bytes cut_character_maps(const FontFace& face, const UsedGlyphs& used);

}  // namespace orvan::pdfobj

#pragma once

#include "font_face.h"

namespace orvan::pdfobj {

// A font program in CFF with all letters of `font`, drawn and as wide as there, and with those of
// `others` that it lacks. Accented ones are put together from its own parts where that is how they
// are designed; the rest comes from `others`, as large as it would be in `font`.
Bytes completed_font(const FontFace& font, const FontFace& others);

}  // namespace orvan::pdfobj

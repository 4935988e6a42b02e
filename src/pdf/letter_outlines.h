#pragma once

#include <set>
#include <vector>

#include "base/fonts/outline_font.h"
#include "pdfium.h"
#include "pdfobj/fonts/font_codes.h"
#include "similar_faces.h"

namespace orvan::pdf {

// What the letters of a document's font look like as PDFium draws them, for all of the characters
// that it can write. Letters that join are left out: any other font shows them better than single
// outlines would.
std::vector<fonts::LetterOutline> letter_outlines(FPDF_FONT font, const pdfobj::FontCodes& codes,
                                                  const std::set<char32_t>& characters);

// The same of a font that stands in for one of a document.
std::vector<fonts::LetterOutline> letter_outlines(const CarriedFace& face, Percent size,
                                                  const std::set<char32_t>& characters);

}  // namespace orvan::pdf

#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string_view>
#include <vector>

#include "../document.h"
#include "font_face.h"

namespace orvan::pdfobj {

// Fonts tell how far their letters reach and how many points the largest has, which gives away
// letters that were taken out: a "j" reaches lowest, a "W" is widest. Whoever takes letters out
// makes the font tell of those that are left.

// The space that letters take, in the units of their program or in thousandths of the em.
struct LetterBox {
    int left = 0, bottom = 0, right = 0, top = 0;
};

LetterBox box_around(const FontFace& face, const std::vector<std::uint32_t>& glyphs);
LetterBox box_around_all(const FontFace& face);
// The box that a program tells when it is around all letters of the family, reaching beyond those
// that are there, or says nothing (0 0 0 0). It gives nothing away, and viewers place large letters
// by it. None when it is around the letters that are there.
std::optional<LetterBox> family_box(const FontFace& face);
LetterBox in_thousandths(const LetterBox& box, const FontFace& face);

// Those tables of a TrueType or OpenType program that tell it, made anew from its letters and
// `box`.
std::map<std::string_view, Bytes> tables_of_extremes(ByteView program, const LetterBox& box);

// What a document says of the font itself. The boxes are in thousandths of the em, around its
// letters `before` and `after`.
void fit_descriptor(QPDFObjectHandle font, const LetterBox& before, const LetterBox& after);

// The same for a font whose letters are drawn like forms. `before` are its /CharProcs with those
// that have gone.
void fit_drawn_box(QPDFObjectHandle font, QPDFObjectHandle before);

}  // namespace orvan::pdfobj

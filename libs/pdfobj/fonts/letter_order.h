#pragma once

#include "../shown_codes.h"
#include "../structure/object_set.h"
#include "../usage.h"

namespace orvan::pdfobj {

// Office programs number the letters of a font as a text first uses them, so that "Petar Vukovi"
// can be read from the font of a letter that begins with this name, wherever the name has gone.
// Puts the letters of these fonts into the order of the alphabet: their codes, glyphs, names and
// widths, and all text that is shown in them. Pages look the same, and no letter is left that
// nothing shows. Answers the fonts that have to stay as they are.
ObjectSet put_letters_in_order(const Document& document, const Usage& usage,
                               const ShownCodes& shown, const ObjectSet& fonts);

// Whether a font that had to stay as it is tells in which order its letters were first used.
bool tells_order_of_use(const Document& document, const Usage& usage, const ObjectId& font);

// All fonts that share a program with one of these.
std::set<std::uint32_t> fonts_with_programs_of(const Document& document, const ObjectSet& fonts);

}  // namespace orvan::pdfobj

#pragma once

#include "../structure/object_set.h"
#include "../usage.h"
#include "font_cutting.h"

namespace orvan::pdfobj {

// Fonts list the letters of a text, often in the order in which it first used them, and embed their
// shapes. Takes out of these fonts all that the document doesn't show in them, as far as their
// programs can be cut without changing a letter.
void keep_used_letters(const Document& document, const Usage& usage, const ObjectSet& fonts,
                       LostLetters lost);

}  // namespace orvan::pdfobj

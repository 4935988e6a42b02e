#pragma once

#include "pdfobj/fonts/drawn_letter.h"

namespace orvan::pdf {

// How PDFium draws the letters of a document's font, which is what the window shows: with the fonts
// that it brings along or finds on this computer, its tables of encodings, and its own mind about
// damaged ones. A pdfobj::DrawnFont. Engine thread only; the answer can outlive the document.
pdfobj::DrawnLetters drawn_letters(QPDFObjectHandle font);

// Letters that are drawn like pictures state how much room they take, and PDFium believes them.
// Some fonts state the same for all, as much as for ten letters. Takes that off those fonts, so
// that PDFium measures what is to be seen. False when the document has none.
bool forget_stated_boxes(const pdfobj::Document& document);

}  // namespace orvan::pdf

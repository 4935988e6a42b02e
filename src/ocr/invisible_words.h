#pragma once

#include <vector>

#include "pdfobj/page_painting.h"
#include "pdfobj/shown_text.h"

namespace orvan::ocr {

// A word that a recognition has put on a page, unseen or once somebody has checked it, measured
// along its own baseline, wherever that leads: in points.
struct InvisibleWord {
    std::size_t text = 0;  // its index in the painting
    Point origin;
    Point direction;   // of length 1
    double width = 0;  // without white space behind it
    double size = 0;   // of its font
};

std::vector<InvisibleWord> find_invisible_words(const pdfobj::PagePainting& painting);

// On the page, with room for tall letters and deep ones.
Rect area_of(const InvisibleWord& word);

// The one that lies in this area of the page; none when none fits.
const InvisibleWord* word_in(const std::vector<InvisibleWord>& words, const Rect& area);

// Without the white space at its end, unless there is nothing else.
std::vector<pdfobj::TextElement> word_elements(const pdfobj::PaintedText& text);

}  // namespace orvan::ocr

#pragma once

#include <vector>

#include "pdf/pdfium_document.h"
#include "pdf/text/page_text_layout.h"
#include "pdfobj/structure/page_frame.h"

namespace orvan::redact {

// Recognition knows about where a word lies in the picture of a page, and guesses where its letters
// do. Gives the letters of a recognised word the place of all the word's ink, or its parts side by
// side.
void place_words_by_ink(pdf::PageTextLayout& texts, const pdf::Page& page);

// Which letter of the picture a recognised one stands for.
class ScannedLetters {
  public:
    ScannedLetters() = default;
    ScannedLetters(const pdf::PdfiumDocument& document, std::size_t page,
                   const pdfobj::PageFrame& frame);

    // Where people see what is written there, on the page.
    Rect seen(const Rect& written) const;

  private:
    struct Word {
        NormRect written;
        std::vector<NormRect> seen;  // side by side
    };
    pdfobj::PageFrame frame_;
    std::vector<Word> words_;
};

}  // namespace orvan::redact

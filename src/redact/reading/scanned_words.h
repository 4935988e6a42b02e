#pragma once

#include "pdf/pdfium_document.h"
#include "pdf/text/page_text_layout.h"

namespace orvan::redact {

// Recognition knows about where a word lies in the picture of a page, and guesses where its letters
// do. Gives each letter of a recognised word the place of all the word's ink.
void place_words_by_ink(pdf::PageTextLayout& texts, const pdf::Page& page);

}  // namespace orvan::redact

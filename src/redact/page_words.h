#pragma once

#include "compared_words.h"
#include "page_letters.h"

namespace orvan::redact {

// Words with a letter under a mark, visible or not.
Words words_under_marks(const PageLetters& letters, const Boxes& marks);

// Which of these words stand on the pages.
Words words_on_pages(const pdf::PdfiumDocument& document, Words wanted);

}  // namespace orvan::redact

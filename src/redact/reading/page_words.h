#pragma once

#include "page_letters.h"
#include "pdfobj/structure/page_frame.h"
#include "redact/words/compared_words.h"

namespace orvan::redact {

// Words with a letter under a mark, visible or not.
Words words_under_marks(const PageLetters& letters, const Boxes& marks);

// The same for words that the page says in place of what it draws there.
Words said_words_under_marks(const pdf::PdfiumDocument& document, std::size_t page,
                             const pdfobj::PageFrame& frame, const Boxes& marks);

// Whether people would find these two words together there. "Goran Horvat, Milena Simic" doesn't
// show Milena Horvat, and neither do "Milena A. Horvat" and "milena.horvat@example.org".
bool shows_pair(const std::u32string& pair, std::u32string_view text, std::size_t begin,
                std::size_t end);

// Which of these words stand on the pages.
Words words_on_pages(const pdf::PdfiumDocument& document, Words wanted);

}  // namespace orvan::redact

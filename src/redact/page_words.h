#pragma once

#include <functional>
#include <set>
#include <string>

#include "marked_page.h"
#include "pdf/pdfium_document.h"

namespace orvan::redact {

// Letters and digits, in lower case, as somebody would search for them. Shorter ones than three
// tell nothing by themselves.
using Words = std::set<std::u32string>;

// Calls `visit` for each word of a text, with where it stands.
void for_each_word(
    std::u32string_view text,
    const std::function<void(std::u32string word, std::size_t begin, std::size_t end)>& visit);

// Those that somebody would find in this one: the word itself, and longer ones within it, as names
// change their endings.
Words found_in(const std::u32string& word, const Words& words);

// Words with a letter under a mark, visible or not. As another reader of the file sees it: PDFium,
// which has no part in taking them away.
Words words_under_marks(const pdf::PdfiumDocument& document, const MarkedPage& page);

// Where any sign at all can be read there: the middle of each, so that its neighbours are left out.
// All marks when the page can't be read.
Boxes letters_under_marks(const pdf::PdfiumDocument& document, const MarkedPage& page);

// Which of these words stand on the pages.
Words words_on_pages(const pdf::PdfiumDocument& document, Words wanted);

}  // namespace orvan::redact

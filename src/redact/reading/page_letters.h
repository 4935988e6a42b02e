#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <set>
#include <string>
#include <vector>

#include "base/boxes.h"
#include "pdf/pdfium_document.h"
#include "pdfobj/structure/page_frame.h"
#include "redact/words/compared_words.h"
#include "scanned_words.h"

namespace orvan::redact {

// A character as another reader of the file finds it: PDFium, which has no part in taking letters
// away.
struct PageLetter {
    char32_t code = 0;
    bool has_place = false;  // not made up by PDFium
    bool is_seen = false;    // likewise, and no blank as far as can be read
    bool is_hidden = false;  // by its layer, which somebody may switch on
    bool leaves_ink = true;
    Rect ink;  // on the page; the letter's place when it leaves none
    Point origin;
    std::uint32_t colour = 0;  // red, green, blue and opacity
};
using PageLetters = std::vector<PageLetter>;

// The letters of a page as they are drawn, in reading order; none of a page that can't be read.
// Where the document says that they read as something else, nobody can tell which letter of that
// stands where: the page forgets what it says.
class DrawnLetters {
  public:
    // `scanned` tells where those are to be seen that belong to a picture.
    explicit DrawnLetters(const pdf::Page& page, const ScannedLetters& scanned = {});

    int count() const { return count_; }
    PageLetter at(int index) const;
    PageLetters all() const;

  private:
    const ScannedLetters scanned_;
    std::set<pdf::FPDF_PAGEOBJECT> hidden_;
    pdf::TextPage text_;
    int count_ = 0;
};

// All texts of the page, also those in forms that it draws.
void for_each_text(const pdf::Page& page, const std::function<void(pdf::FPDF_PAGEOBJECT)>& visit);

// The codes alone of those that people see.
std::u32string read_codes(const pdf::PdfiumDocument& document, std::size_t page);

// By the very middle of the letter: widths are rounded otherwise here than where letters are cut.
bool is_under_mark(const PageLetter& letter, const Boxes& marks);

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

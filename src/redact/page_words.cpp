/*
 * Compares the text that PDFium reads on a page with marks, letter by letter, and gathers the
 * words or letter boxes that they touch. The same reading without marks serves to look for given
 * words in a whole document. Everything rests on `read_page_text`, whose characters and flags run
 * in step, so that the bounds of a word are valid for both.
 */
#include "page_words.h"

#include <unicode/uchar.h>

namespace orvan::redact {

namespace {

using namespace pdf;

// Control codes, zero among them, count as blank too.
bool is_blank(UChar32 code) {
    return code <= ' ' || u_isUWhiteSpace(code);
}

// All that PDFium reads on a page, and which of it lies under marks.
struct PageText {
    bool is_readable = false;
    std::u32string characters;
    std::vector<bool> is_marked;
    Boxes marked_letters;
};

PageText read_page_text(const PdfiumDocument& document, std::size_t index, const Boxes& marks) {
    constexpr double rounding = 0.02;
    PageText read;
    // The page is declared before its text, so that the text is closed first.
    const Page page = document.load_page(index);
    const TextPage text(page ? FPDFText_LoadPage(page.get()) : nullptr);
    if (!text) return read;
    read.is_readable = true;
    const int count = FPDFText_CountChars(text.get());
    for (int i = 0; i < count; ++i) {
        const unsigned code = FPDFText_GetUnicode(text.get(), i);
        read.characters.push_back(code);
        double left = 0, right = 0, bottom = 0, top = 0;
        bool is_marked = false;
        if (!marks.empty() && !is_blank(static_cast<UChar32>(code)) &&
            FPDFText_IsGenerated(text.get(), i) != 1 &&
            FPDFText_GetCharBox(text.get(), i, &left, &right, &bottom, &top)) {
            // Made a little smaller on all sides, so that a mark that merely touches the edge of a
            // letter doesn't count as lying over it.
            const Rect box{left + rounding, bottom + rounding, right - rounding, top - rounding};
            is_marked = !box.empty() && overlaps(box, marks);
            // Only the middle third of the width is kept, away from the edges where neighbours may
            // reach in: a box from 10 to 16 gives 12 to 14.
            const double third = box.width() / 3;
            if (is_marked) {
                read.marked_letters.push_back(
                    {box.left + third, box.bottom, box.right - third, box.top});
            }
        }
        // Also for blanks and generated characters, or the flags would shift against the
        // characters.
        read.is_marked.push_back(is_marked);
    }
    return read;
}

}  // namespace

Words words_under_marks(const PdfiumDocument& document, const MarkedPage& page) {
    const PageText text = read_page_text(document, page.index, page.marks);
    Words words;
    for_each_word(text.characters, [&](std::u32string word, std::size_t begin, std::size_t end) {
        for (std::size_t i = begin; i < end; ++i) {
            if (!text.is_marked[i]) continue;
            // The word may be moved away, as the return ends the search at its first marked
            // letter.
            words.insert(std::move(word));
            return;
        }
    });
    return words;
}

Boxes letters_under_marks(const PdfiumDocument& document, const MarkedPage& page) {
    const PageText text = read_page_text(document, page.index, page.marks);
    // Where PDFium can't read the page, the marks themselves stand for the letters.
    return text.is_readable ? text.marked_letters : page.marks;
}

Words words_on_pages(const PdfiumDocument& document, Words wanted) {
    Words found;
    // Words that were found leave `wanted`, so each is looked for only until its first place, and
    // no more pages are loaded once none is left.
    for (int page = 0; page < document.page_count() && !wanted.empty(); ++page) {
        const PageText text = read_page_text(document, static_cast<std::size_t>(page), {});
        for_each_word(text.characters, [&](const std::u32string& word, std::size_t, std::size_t) {
            for (const std::u32string& part : found_in(word, wanted))
                found.insert(wanted.extract(part));
        });
    }
    return found;
}

}  // namespace orvan::redact

/*
 * Finds the words that marks cover and those that a document's pages still show. Letters are
 * joined to one text, for_each_word() cuts it into words and pairs, and their positions lead back
 * to the letters and their boxes. said_words_under_marks() feeds words_under_marks() one block of
 * said text at a time, while words_on_pages() works on codes alone and leaves it to shows_pair()
 * to drop pairs that nobody would read together.
 */
#include "page_words.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <set>

#include "pdf/text/page_inspection.h"
#include "pdf/text/search/line_rects.h"
#include "pdf/text/search/matching.h"

namespace orvan::redact {

namespace {

std::u32string text_of(const PageLetters& letters) {
    std::u32string text;
    for (const PageLetter& letter : letters)
        text += letter.code;
    return text;
}

}  // namespace

Words words_under_marks(const PageLetters& letters, const Boxes& marks) {
    Words words;
    // Positions of words that have gone, by which later pairs are judged. With words at 0 to 6 and
    // 7 to 13, the pair from 0 to 13 goes only if 0 is in the first set and 13 in the second.
    std::set<std::size_t> begins, ends;  // of words under marks
    for_each_word(text_of(letters), [&](std::u32string word, std::size_t begin, std::size_t end) {
        const auto is_marked = [&](const PageLetter& letter) {
            return is_under_mark(letter, marks);
        };
        const auto first = letters.begin() + static_cast<std::ptrdiff_t>(begin);
        const auto last = letters.begin() + static_cast<std::ptrdiff_t>(end);
        const bool goes = is_pair(word) ? begins.contains(begin) && ends.contains(end)
                                        : std::any_of(first, last, is_marked);
        if (!goes) return;
        begins.insert(begin);
        ends.insert(end);
        words.insert(std::move(word));
    });
    return words;
}

Words said_words_under_marks(const pdf::PdfiumDocument& document, std::size_t page,
                             const pdfobj::PageFrame& frame, const Boxes& marks) {
    Words words;
    // Saves the full reading of a page that says nothing other than it draws.
    if (!pdf::has_said_texts(document.load_page(page))) return words;
    for (const pdf::TextBlock& block :
         pdf::inspect_page_text(document, page, pdf::TextReading::AsSaid, pdf::CharBoxes::Ink)) {
        PageLetters letters;
        for (const pdf::TextCharacter& character : pdf::build_character_table(block.runs)) {
            PageLetter& letter = letters.emplace_back();
            letter.code = character.code;
            letter.is_seen = pdf::visible_box(character) != nullptr;
            // Marks are given in the page's own units, the characters' boxes as parts of the page.
            if (letter.is_seen) letter.ink = pdfobj::norm_rect_to_pdf(frame, *character.box);
        }
        words.merge(words_under_marks(letters, marks));
    }
    return words;
}

bool shows_pair(const std::u32string& pair, std::u32string_view text, std::size_t begin,
                std::size_t end) {
    const std::u32string_view place = text.substr(begin, end - begin);
    // Any of these signs, or a line's end, between the two words keeps them apart.
    if (place.find_first_of(U".,;:/_()\r\n") != text.npos) return false;
    std::u32string letters;
    for (const char32_t code : place)
        append_compared(letters, code);
    const auto goes_on = [&](std::size_t sign, std::size_t next) {
        return sign < text.size() && next < text.size() &&
               text.find_first_of(U"@./", sign) == sign &&
               u_isalnum(static_cast<UChar32>(text[next])) != 0;
    };
    // Positions are unsigned: without begin > 1, begin - 2 would wrap around at the start of the
    // text.
    const bool is_in_address =
        goes_on(end, end + 1) || (begin > 1 && goes_on(begin - 1, begin - 2));
    return letters.size() + 1 == pair.size() && !is_in_address;
}

// `wanted` is a copy to be used up: each word found leaves it, and an empty one ends the search
// before further pages are read.
Words words_on_pages(const pdf::PdfiumDocument& document, Words wanted) {
    Words found;
    for (int page = 0; page < document.page_count() && !wanted.empty(); ++page) {
        const std::u32string text = read_codes(document, static_cast<std::size_t>(page));
        for_each_word(text, [&](const std::u32string& word, std::size_t begin, std::size_t end) {
            if (is_pair(word) && !shows_pair(word, text, begin, end)) return;
            for (const std::u32string& part : found_in(word, wanted))
                found.insert(wanted.extract(part));
        });
    }
    return found;
}

}  // namespace orvan::redact

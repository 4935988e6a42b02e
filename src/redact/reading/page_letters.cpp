/*
 * Reads the letters of a page through PDFium and tells which words lie under marks and which can
 * be found in a document. DrawnLetters prepares a page once and then gives code, box and colour of
 * each character. words_under_marks() makes words of such letters and keeps those that a mark
 * touches; said_words_under_marks() does so with what a page says in place of its drawing.
 * words_on_pages() searches the visible codes of pages for wanted words.
 */
#include "page_letters.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <set>

#include "pdf/text/page_inspection.h"
#include "pdf/text/search/line_rects.h"
#include "pdf/text/search/matching.h"
#include "pdf/unseen_texts.h"

namespace orvan::redact {

namespace {

using namespace pdf;

// One code for each letter, so a position in the text is also an index into the letters.
// words_under_marks() relies on that.
std::u32string text_of(const PageLetters& letters) {
    std::u32string text;
    for (const PageLetter& letter : letters)
        text += letter.code;
    return text;
}

// Control codes and 0 count as blank too, so at() doesn't take a character without a readable code
// for a seen one.
bool is_blank(char32_t code) {
    return code <= ' ' || u_isUWhiteSpace(static_cast<UChar32>(code));
}

// Forms can hold forms. One at depth 20 is no longer opened, which bounds the recursion in a file
// that nests them without end.
void visit_texts_in(FPDF_PAGEOBJECT object, const std::function<void(FPDF_PAGEOBJECT)>& visit,
                    int depth) {
    constexpr int deepest_form = 20;
    const int type = FPDFPageObj_GetType(object);
    if (type == FPDF_PAGEOBJ_TEXT) visit(object);
    if (type != FPDF_PAGEOBJ_FORM || depth == deepest_form) return;
    const int count = FPDFFormObj_CountObjects(object);
    for (int i = 0; i < count; ++i) {
        visit_texts_in(FPDFFormObj_GetObject(object, static_cast<unsigned long>(i)), visit,
                       depth + 1);
    }
}

}  // namespace

void for_each_text(const Page& page, const std::function<void(FPDF_PAGEOBJECT)>& visit) {
    const int count = page ? FPDFPage_CountObjects(page.get()) : 0;
    for (int i = 0; i < count; ++i)
        visit_texts_in(FPDFPage_GetObject(page.get(), i), visit, 0);
}

std::u32string read_codes(const PdfiumDocument& document, std::size_t index) {
    const Page page = document.load_seen_page(index);
    // Unseen texts must be switched off before the text page is loaded, as that gathers its
    // characters from the page's objects.
    for_each_text(page, [](FPDF_PAGEOBJECT text) {
        if (is_unseen(text)) FPDFPageObj_SetIsActive(text, false);
    });
    const TextPage text(page ? FPDFText_LoadPage(page.get()) : nullptr);
    std::u32string codes;
    const int count = text ? FPDFText_CountChars(text.get()) : 0;
    for (int i = 0; i < count; ++i)
        codes += FPDFText_GetUnicode(text.get(), i);
    return codes;
}

DrawnLetters::DrawnLetters(const Page& page, const ScannedLetters& scanned) : scanned_(scanned) {
    for_each_text(page, [this](FPDF_PAGEOBJECT text) {
        // Has to come before the marks are removed: a PDF puts content on a layer by such marks,
        // and afterwards that could not be told.
        if (is_unseen(text)) hidden_.insert(text);
        // Backwards, since removing a mark moves up those behind it: of three, 2 goes first, then
        // 1, then 0.
        for (int i = FPDFPageObj_CountMarks(text); i-- > 0;)
            FPDFPageObj_RemoveMark(text, FPDFPageObj_GetMark(text, static_cast<unsigned long>(i)));
    });
    // Loaded only now, so that no text said by a mark takes the place of the letters drawn. PDFium
    // counts -1 on failure, which becomes 0.
    text_.reset(page ? FPDFText_LoadPage(page.get()) : nullptr);
    count_ = text_ ? std::max(FPDFText_CountChars(text_.get()), 0) : 0;
}

// The index must be from 0 to count() - 1; it is not checked here.
PageLetter DrawnLetters::at(int index) const {
    PageLetter letter;
    letter.code = FPDFText_GetUnicode(text_.get(), index);
    // How PDFium marks a hyphen at the end of a line.
    if (letter.code == 2 && FPDFText_IsHyphen(text_.get(), index) == 1) letter.code = U'-';
    Rect& ink = letter.ink;
    letter.has_place =
        FPDFText_IsGenerated(text_.get(), index) != 1 &&
        FPDFText_GetCharBox(text_.get(), index, &ink.left, &ink.right, &ink.bottom, &ink.top) &&
        FPDFText_GetCharOrigin(text_.get(), index, &letter.origin.x, &letter.origin.y);
    letter.is_seen = letter.has_place && !is_blank(letter.code);
    ink = ink.normalised();
    // A space, for one, has a box without width. Anything thinner than 0.05 takes the loose box,
    // which follows the font and not the ink, so that it still has a place that a mark can cover.
    // If PDFium has none, box and leaves_ink stay as they are.
    constexpr double thinnest = 0.05;
    if (FS_RECTF room{}; std::min(ink.width(), ink.height()) < thinnest &&
                         FPDFText_GetLooseCharBox(text_.get(), index, &room)) {
        ink = Rect{room.left, room.bottom, room.right, room.top}.normalised();
        letter.leaves_ink = false;
    }
    FPDF_PAGEOBJECT object = FPDFText_GetTextObject(text_.get(), index);
    letter.is_hidden = hidden_.contains(object);
    const auto mode = FPDFTextObj_GetTextRenderMode(object);
    // Invisible text usually lies over a scan, and its own box may miss the word in the picture.
    // This comes last, so that the loose box is moved as well.
    if (mode == FPDF_TEXTRENDERMODE_INVISIBLE) ink = scanned_.seen(ink);
    unsigned red = 0, green = 0, blue = 0, opacity = 0;
    FPDFText_GetFillColor(text_.get(), index, &red, &green, &blue, &opacity);
    // Opaque red becomes 0xFF0000FF.
    letter.colour = red << 24 | green << 16 | blue << 8 | opacity;
    return letter;
}

PageLetters DrawnLetters::all() const {
    PageLetters letters;
    letters.reserve(static_cast<std::size_t>(count_));
    for (int i = 0; i < count_; ++i)
        letters.push_back(at(i));
    return letters;
}

bool is_under_mark(const PageLetter& letter, const Boxes& marks) {
    if (!letter.is_seen) return false;
    // Takes 0.4 off each side, which leaves the middle fifth. Of a letter from 100 to 110 that is
    // 104 to 106, so a mark that ends at 103 only grazes it.
    const double across = 0.4 * letter.ink.width(), up = 0.4 * letter.ink.height();
    return overlaps({letter.ink.left + across, letter.ink.bottom + up, letter.ink.right - across,
                     letter.ink.top - up},
                    marks);
}

Words words_under_marks(const PageLetters& letters, const Boxes& marks) {
    Words words;
    std::set<std::size_t> begins, ends;  // of words under marks
    for_each_word(text_of(letters), [&](std::u32string word, std::size_t begin, std::size_t end) {
        const auto is_marked = [&](const PageLetter& letter) {
            return is_under_mark(letter, marks);
        };
        const auto first = letters.begin() + static_cast<std::ptrdiff_t>(begin);
        const auto last = letters.begin() + static_cast<std::ptrdiff_t>(end);
        // A pair goes only when a word that begins where it does and one that ends where it does
        // have gone already. So single words must be visited before the pairs made of them.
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
    if (!pdf::has_said_texts(document.load_page(page))) return words;
    for (const pdf::TextBlock& block :
         pdf::inspect_page_text(document, page, pdf::TextReading::AsSaid, pdf::CharBoxes::Ink)) {
        PageLetters letters;
        for (const pdf::TextCharacter& character : pdf::build_character_table(block.runs)) {
            PageLetter& letter = letters.emplace_back();
            letter.code = character.code;
            // A character without a visible box keeps its code, so the word stays whole, but can't
            // itself bring it under a mark.
            letter.is_seen = pdf::visible_box(character) != nullptr;
            if (letter.is_seen) letter.ink = pdfobj::norm_rect_to_pdf(frame, *character.box);
        }
        words.merge(words_under_marks(letters, marks));
    }
    return words;
}

bool shows_pair(const std::u32string& pair, std::u32string_view text, std::size_t begin,
                std::size_t end) {
    const std::u32string_view place = text.substr(begin, end - begin);
    if (place.find_first_of(U".,;:/_()\r\n") != text.npos) return false;
    std::u32string letters;
    for (const char32_t code : place)
        append_compared(letters, code);
    // Looks at one sign and what follows it away from the pair: ".org" goes on, while a full stop
    // before a blank only ends a sentence.
    const auto goes_on = [&](std::size_t sign, std::size_t next) {
        return sign < text.size() && next < text.size() &&
               text.find_first_of(U"@./", sign) == sign &&
               u_isalnum(static_cast<UChar32>(text[next])) != 0;
    };
    const bool is_in_address =
        goes_on(end, end + 1) || (begin > 1 && goes_on(begin - 1, begin - 2));
    // A pair has one code more than its letters, the one between its words. For a pair of 13 codes
    // the place must give 12; another initial in between makes it 13, and the pair isn't shown.
    return letters.size() + 1 == pair.size() && !is_in_address;
}

Words words_on_pages(const pdf::PdfiumDocument& document, Words wanted) {
    Words found;
    for (int page = 0; page < document.page_count() && !wanted.empty(); ++page) {
        const std::u32string text = read_codes(document, static_cast<std::size_t>(page));
        for_each_word(text, [&](const std::u32string& word, std::size_t begin, std::size_t end) {
            if (is_pair(word) && !shows_pair(word, text, begin, end)) return;
            // Moves the word from one set to the other, so it is looked for no further, and the
            // loop over pages ends once nothing is wanted.
            for (const std::u32string& part : found_in(word, wanted))
                found.insert(wanted.extract(part));
        });
    }
    return found;
}

}  // namespace orvan::redact

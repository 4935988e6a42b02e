#include "page_letters.h"

#include <unicode/uchar.h>

#include <algorithm>

#include "pdf/unseen_texts.h"

namespace orvan::redact {

namespace {

using namespace pdf;

bool is_blank(char32_t code) {
    return code <= ' ' || u_isUWhiteSpace(static_cast<UChar32>(code));
}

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
        if (is_unseen(text)) hidden_.insert(text);
        for (int i = FPDFPageObj_CountMarks(text); i-- > 0;)
            FPDFPageObj_RemoveMark(text, FPDFPageObj_GetMark(text, static_cast<unsigned long>(i)));
    });
    text_.reset(page ? FPDFText_LoadPage(page.get()) : nullptr);
    count_ = text_ ? std::max(FPDFText_CountChars(text_.get()), 0) : 0;
}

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
    constexpr double thinnest = 0.05;
    if (FS_RECTF room{}; std::min(ink.width(), ink.height()) < thinnest &&
                         FPDFText_GetLooseCharBox(text_.get(), index, &room)) {
        ink = Rect{room.left, room.bottom, room.right, room.top}.normalised();
        letter.leaves_ink = false;
    }
    FPDF_PAGEOBJECT object = FPDFText_GetTextObject(text_.get(), index);
    letter.is_hidden = hidden_.contains(object);
    const auto mode = FPDFTextObj_GetTextRenderMode(object);
    if (mode == FPDF_TEXTRENDERMODE_INVISIBLE) ink = scanned_.seen(ink);
    unsigned red = 0, green = 0, blue = 0, opacity = 0;
    FPDFText_GetFillColor(text_.get(), index, &red, &green, &blue, &opacity);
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
    const double across = 0.4 * letter.ink.width(), up = 0.4 * letter.ink.height();
    return overlaps({letter.ink.left + across, letter.ink.bottom + up, letter.ink.right - across,
                     letter.ink.top - up},
                    marks);
}

}  // namespace orvan::redact

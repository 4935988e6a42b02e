#include "corrections.h"

#include <algorithm>
#include <map>

#include "base/app_error.h"
#include "base/fonts/dejavu.h"
#include "base/unicode.h"
#include "invisible_words.h"
#include "pdf/object_edit.h"
#include "pdf/standard_fonts.h"
#include "pdfobj/carried_font.h"
#include "pdfobj/content_stream.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/painting_changes.h"
#include "pdfobj/resources.h"
#include "pdfobj/structure/page_frame.h"

namespace orvan::ocr {

namespace {

constexpr const char* failure = "Could not replace the recognized word.";

// Stretches what begins at the origin along the direction.
Matrix stretching(Point origin, Point direction, double factor) {
    const auto [x, y] = direction;
    return Matrix{1, 0, 0, 1, -origin.x, -origin.y}
        .then({x, -y, y, x, 0, 0})
        .then({factor, 0, 0, 1, 0, 0})
        .then({x, y, -y, x, origin.x, origin.y});
}

class Corrector {
  public:
    Corrector(const pdfobj::Document& document, const std::vector<Correction>& corrections,
              pdfobj::FontTable& fonts)
        : document_(document), fonts_(fonts) {
        font_.codes(U" ");
        for (const Correction& correction : corrections)
            font_.codes(code_points(trimmed(correction.text)));
        QPDFObjectHandle font = font_.object(document);
        font_.embed(document);
        codes_ = fonts.read(font);
    }

    void correct_page(QPDFObjectHandle page, const std::vector<const Correction*>& corrections) {
        const pdfobj::PageContent content = pdfobj::page_content(page);
        const pdfobj::PagePainting painting = pdfobj::read_painting(page, content.text, fonts_);
        const std::vector<InvisibleWord> words = find_invisible_words(painting);
        const pdfobj::PageFrame frame = pdfobj::displayed_visible_frame(page);
        pdfobj::PaintingChanges changes(document_, page, content.text, painting);
        for (const Correction* correction : corrections) {
            const std::string_view text = trimmed(correction->text);
            const bool removes = correction->removes.value_or(false);
            if (text.empty() && !removes) throw AppError("The corrected text cannot be empty.");
            const InvisibleWord* word =
                word_in(words, pdfobj::norm_rect_to_pdf(frame, correction->place));
            if (word == nullptr) {
                throw AppError("Could not find the recognized word to correct.");
            }
            pdfobj::TextChange& change = changes.text(word->text);
            if (removes) {
                change.elements.emplace();
            } else {
                change = change_of(page, painting.texts[word->text], *word, text);
            }
        }
        if (!content.whole) throw AppError(failure);
        pdfobj::set_page_content(document_, page, {changes.content()});
    }

  private:
    // In a font of our own: the word's may lack the letters.
    pdfobj::TextChange change_of(QPDFObjectHandle page, const pdfobj::PaintedText& old,
                                 const InvisibleWord& word, std::string_view text) {
        pdfobj::TextChange change;
        change.font = codes_;
        change.font_name = pdfobj::add_resource(page, "/Font", font_.object(document_));
        std::vector<pdfobj::TextElement>& elements = change.elements.emplace();
        const auto add = [&](std::u32string_view letters) {
            for (const std::uint16_t code : font_.codes(letters))
                elements.push_back({.is_letter = true, .code = code});
        };
        add(code_points(text));
        pdfobj::GraphicsState state = *old.state;
        state.font = codes_;
        const double old_width = pdfobj::advance_of(word_elements(old), *old.state);
        const double new_width = pdfobj::advance_of(elements, state);
        if (new_width > 0) {
            change.placement = stretching(word.origin, word.direction,
                                          std::clamp(old_width / new_width, 0.05, 20.0));
        }
        add(U" ");
        return change;
    }

    const pdfobj::Document& document_;
    pdfobj::FontTable& fonts_;
    pdfobj::CarriedFont font_{fonts::dejavu_sans(), "DejaVuSans",
                              pdfobj::CarriedFont::Missing::AsBoxes};
    std::shared_ptr<const pdfobj::FontCodes> codes_;
};

}  // namespace

void correct_words(pdf::EngineDocument& document, const std::vector<Correction>& corrections) {
    std::map<std::uint16_t, std::vector<const Correction*>> by_page;
    for (const Correction& correction : corrections)
        by_page[correction.page].push_back(&correction);
    pdf::edit_objects(document, failure, [&](const pdfobj::Document& objects) {
        pdfobj::FontTable fonts(pdf::standard_widths(document.pdfium()));
        Corrector corrector(objects, corrections, fonts);
        for (const auto& [page, wanted] : by_page)
            corrector.correct_page(pdfobj::page_at(objects, page), wanted);
    });
}

}  // namespace orvan::ocr

/*
 * Replaces or removes recognised words on the pages of a document. Corrections are grouped by
 * page; for each page the Corrector first takes the ink of the affected words out of the scan,
 * then reads the page afresh, changes the text operations and sets the new content. New text is
 * written in fonts that the Corrector carries itself, one for each typeface, shared by all pages.
 * A word is found by its place in the displayed page, and one that can't be found ends the whole
 * edit with an exception.
 */
#include "corrections.h"

#include <algorithm>
#include <map>

#include "base/app_error.h"
#include "base/unicode.h"
#include "invisible_words.h"
#include "pdf/object_edit.h"
#include "pdf/standard_fonts.h"
#include "pdfobj/content_stream.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/painting_changes.h"
#include "pdfobj/resources.h"
#include "pdfobj/structure/page_frame.h"
#include "scanned_look.h"
#include "typefaces.h"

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

// What recognition has put on a page.
struct RecognisedText {
    // The order of these members matters: the painting is read from the content, and the words are
    // found in the painting.
    pdfobj::PageContent content;
    pdfobj::PagePainting painting;
    std::vector<InvisibleWord> words;

    RecognisedText(QPDFObjectHandle page, pdfobj::FontTable& fonts)
        : content(pdfobj::page_content(page)),
          painting(pdfobj::read_painting(page, content.text, fonts)),
          words(find_invisible_words(painting)) {}

    // The word returned belongs to this object and must not outlive it.
    const InvisibleWord& word_at(const pdfobj::PageFrame& frame, const NormRect& place) const {
        const InvisibleWord* word = word_in(words, pdfobj::norm_rect_to_pdf(frame, place));
        if (word == nullptr) throw AppError("Could not find the recognized word to correct.");
        return *word;
    }
};

class Corrector {
  public:
    Corrector(const pdfobj::Document& document, const std::vector<Correction>& corrections,
              pdfobj::FontTable& fonts)
        : document_(document), corrections_(corrections), fonts_(fonts) {}

    void correct_page(QPDFObjectHandle page, const std::vector<const Correction*>& corrections) {
        const pdfobj::PageFrame frame = pdfobj::displayed_visible_frame(page);
        take_ink_out(page, frame, corrections);
        // Read again, because taking the ink out may have changed the page: indexes and marks from
        // an earlier reading could be off.
        const RecognisedText read(page, fonts_);
        pdfobj::PaintingChanges changes(document_, page, read.content.text, read.painting);
        for (const Correction* correction : corrections) {
            const std::string_view text = trimmed(correction->text);
            const bool removes = correction->removes.value_or(false);
            // An empty text is refused rather than taken as a wish to remove the word; that has to
            // be said with `removes`.
            if (text.empty() && !removes) throw AppError("The corrected text cannot be empty.");
            const InvisibleWord& word = read.word_at(frame, correction->place);
            const pdfobj::PaintedText& former = read.painting.texts[word.text];
            if (is_seen_in_scan(read.painting, former) && !look_in(read.painting, former))
                changes.open_mark(former.mark, "/Span BMC\n");  // nobody doubts it any longer
            pdfobj::TextChange& change = changes.text(word.text);
            if (removes) {
                // This sets an empty list of elements, which is not the same as setting none: the
                // text operation is left with no letters.
                change.elements.emplace();
            } else {
                change = change_of(page, read.painting, word, text);
            }
        }
        // Once for all corrections of the page, since the changes refer to positions in the
        // content that was read.
        pdfobj::set_page_content(document_, page, {changes.content()});
    }

  private:
    // Somebody has checked these words: from now on they are typed as all others on the page.
    void take_ink_out(QPDFObjectHandle page, const pdfobj::PageFrame& frame,
                      const std::vector<const Correction*>& corrections) {
        const RecognisedText read(page, fonts_);
        // Content that could not be read whole must not be written back, as the rest would be
        // lost. This stops the page before anything on it is changed.
        if (!read.content.whole) throw AppError(failure);
        std::vector<ScannedLook> looks;
        Matrix placing;
        for (const Correction* correction : corrections) {
            const pdfobj::PaintedText& text =
                read.painting.texts[read.word_at(frame, correction->place).text];
            const std::optional<ScannedLook> look = look_in(read.painting, text);
            // Words without a scanned look have no ink to take out here, and for a word that is
            // removed the picture is left alone.
            if (!look || correction->removes.value_or(false)) continue;
            looks.push_back(*look);
            placing = text.state->matrix;
        }
        ocr::take_ink_out(document_, page, looks, placing);
    }

    // In a font of our own: the word's may lack the letters.
    pdfobj::TextChange change_of(QPDFObjectHandle page, const pdfobj::PagePainting& painting,
                                 const InvisibleWord& word, std::string_view text) {
        const pdfobj::PaintedText& old = painting.texts[word.text];
        const std::optional<ScannedLook> look = look_in(painting, old);
        Font& font = font_in(look ? look->typeface : "");
        pdfobj::TextChange change;
        change.font = font.codes;
        change.font_name = pdfobj::add_resource(page, "/Font", font.letters.object(document_));
        pdfobj::GraphicsState state = *old.state;
        state.font = font.codes;
        // Whoever writes something longer in place of a word that is seen doesn't want it narrow.
        double narrowest = 0.05, widest = 20;
        if (look) {
            // Mode 0 fills the letters, so the word can now be seen; without a look the render
            // mode stays unset.
            change.render_mode = 0;
            change.fill = colour_operation(look->ink);
            change.font_size = state.font_size = std::clamp(look->size, 1.0, 400.0);
            // A seen word may be stretched by a tenth at most, while an invisible one has to cover
            // its place in the scan and may change far more.
            narrowest = 0.9, widest = 1.1;
        }
        std::vector<pdfobj::TextElement>& elements = change.elements.emplace();
        const auto add = [&](std::u32string_view letters) {
            for (const std::uint16_t code : font.letters.codes(letters))
                elements.push_back({.is_letter = true, .code = code});
        };
        add(code_points(text));
        const double old_width = pdfobj::advance_of(word_elements(old), *old.state);
        // The scale of the text state is divided out here and once more in the factor, because it
        // still applies when the text is drawn. If the old word is 60 wide and the new one 50, the
        // factor is 1.2, or 1.1 for a seen word; at a scale of 0.5 these are doubled to make up
        // for it.
        const double new_width = pdfobj::advance_of(elements, state) / state.scale;
        if (new_width > 0) {
            change.placement =
                stretching(word.origin, word.direction,
                           std::clamp(old_width / new_width, narrowest, widest) / state.scale);
        }
        // The old operand held more than the word itself, so a space follows the new one too. It
        // is added after the measuring, or it would make the word narrower.
        if (word_elements(old).size() < text_elements(old.operand, *old.state->font).size())
            add(U" ");
        return change;
    }

    struct Font {
        pdfobj::CarriedFont letters;
        std::shared_ptr<const pdfobj::FontCodes> codes{};
    };

    Font& font_in(const std::string& typeface) {
        const auto known = font_by_typeface_.find(typeface);
        if (known != font_by_typeface_.end()) return known->second;
        // References into a std::map stay valid when more typefaces are added, so callers may keep
        // what they get.
        Font& font = font_by_typeface_.emplace(typeface, Font{word_font(typeface)}).first->second;
        font.letters.codes(U" ");
        // The letters of all corrections go in at once, whatever their page, because the font is
        // embedded here a single time and then reused.
        for (const Correction& correction : corrections_)
            font.letters.codes(code_points(trimmed(correction.text)));
        QPDFObjectHandle object = font.letters.object(document_);
        font.letters.embed(document_);
        font.codes = fonts_.read(object);
        return font;
    }

    const pdfobj::Document& document_;
    const std::vector<Correction>& corrections_;
    pdfobj::FontTable& fonts_;
    std::map<std::string, Font> font_by_typeface_;
};

}  // namespace

void correct_words(pdf::EngineDocument& document, const std::vector<Correction>& corrections) {
    // The pointers lead into the caller's list, which must stay unchanged until the edit is done.
    std::map<std::uint16_t, std::vector<const Correction*>> by_page;
    for (const Correction& correction : corrections)
        by_page[correction.page].push_back(&correction);
    pdf::edit_objects(document, failure, [&](const pdfobj::Document& objects) {
        pdfobj::FontTable fonts(pdf::standard_widths(document.pdfium()));
        // One for all pages, so that a typeface is embedded once for the document and not once per
        // page.
        Corrector corrector(objects, corrections, fonts);
        for (const auto& [page, wanted] : by_page)
            corrector.correct_page(pdfobj::page_at(objects, page), wanted);
    });
}

}  // namespace orvan::ocr

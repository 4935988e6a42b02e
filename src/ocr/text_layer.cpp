/*
 * Writes recognised words into the pages of a document as text. For each layer LayerWriter removes
 * the earlier invisible text, shrinks and straightens the scan where asked, takes out the ink of
 * words that will be seen, and then appends the new words. Words are placed in the straightened
 * page as it is displayed, and one matrix, `placing`, leads from there to the page's own
 * coordinates. Fonts are shared by all pages and embedded once at the end, so finish has to follow
 * the last write.
 */
#include "text_layer.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <optional>

#include "old_layer.h"
#include "pdfobj/operand.h"
#include "pdfobj/page_painting.h"
#include "pdfobj/page_stamps.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/resources.h"
#include "pdfobj/stream_data.h"
#include "pdfobj/structure/page_annotations.h"
#include "pdfobj/structure/page_frame.h"
#include "scan_shrinking.h"
#include "scanned_look.h"
#include "typefaces.h"

namespace orvan::ocr {

namespace {

using pdfobj::matrix_operands;

// Without a space between them, some programs run two words together. Behind the last one of a line
// or a cell it would be in the way of whoever types there.
bool is_space_needed(const WordPlace& word, const WordPlace& next) {
    // Turns the line level, so that x runs along the baseline and y across it, whichever way the
    // text runs.
    const auto [x, y] = word.direction;
    const Matrix along{x, -y, y, x, 0, 0};
    const Point from = along.apply(word.origin), to = along.apply(next.origin);
    const double way = to.x - from.x;
    // The gap on whichever side the next word stands. For size 10 and width 30, a next word
    // starting 33 further on leaves 3 and gets a space; at 60 the gap is 30 and it gets none.
    // Words that overlap have a negative gap and get one too.
    return std::max(way - word.width, -way - next.width) < word.size &&
           std::abs(to.y - from.y) < word.size / 2;
}

// Holds what outlives a single page: the stamps and the fonts. It keeps a reference to the
// document, which therefore has to live longer.
class LayerWriter {
  public:
    explicit LayerWriter(const pdfobj::Document& document)
        : document_(document), stamps_(document) {}

    void write(QPDFObjectHandle page, const PageLayer& layer) {
        // Has to come first: the new words are mostly invisible too, and would be taken for the
        // old layer.
        remove_invisible_text(document_, page);
        const Matrix to_page = pdfobj::displayed_visible_frame(page).to_page();
        if (layer.downsample_dpi) shrink_scan(document_, page, *layer.downsample_dpi);
        Matrix placing = to_page;
        // Something may have been marked or noted while the page was read.
        const bool may_turn = pdfobj::page_annot_refs(page).empty();
        if (layer.straightening && layer.straightens_scan && may_turn) {
            turn_content(page, to_page, *layer.straightening);
        } else if (layer.straightening) {
            // The scan stays slanted here, so the words are slanted back to lie over it. After
            // turn_content, `placing` needs no such step, as the content itself has become
            // straight.
            placing = pdfobj::inverse_of(*layer.straightening).value_or(Matrix()).then(to_page);
        }
        std::vector<ScannedLook> replaced;
        for (const LayerWord& word : layer.words) {
            // Just the words that write_words will show: ink under invisible text has to stay
            // visible.
            if (word.look && word.is_certain) replaced.push_back(*word.look);
        }
        // After the turning, so that the picture is found where it now lies, and before the words
        // are appended, so that covers cannot hide them.
        take_ink_out(document_, page, replaced, placing);
        const std::string content = write_words(page, layer.words);
        if (!content.empty()) {
            stamps_.append(page, "q " + matrix_operands(placing) + "cm\n" + content + "Q\n");
        }
        if (layer.rotation) {
            page.replaceKey("/Rotate", QPDFObjectHandle::newInteger(*layer.rotation));
        }
    }

    // When all pages are written.
    void finish() {
        for (auto& [typeface, font] : fonts_)
            font.embed(document_);
    }

  private:
    // All of it, so that nothing moves against anything else. Pictures keep every pixel.
    void turn_content(QPDFObjectHandle page, const Matrix& to_page, const Matrix& turn) {
        const std::optional<Matrix> from_page = pdfobj::inverse_of(to_page);
        // Leaves before anything is added, or the Q below would have no q to match it.
        if (!from_page) return;
        stamps_.append(page, "Q\n");
        // The turn is told for the displayed page, but the content has its own coordinates: so it
        // is led to the displayed page, turned there and led back.
        const std::string begin =
            "q " + matrix_operands(from_page->then(turn).then(to_page)) + "cm\n";
        QPDFObjectHandle streams = pdfobj::own_content_array(page);
        streams.insertItem(0, pdfobj::new_stream(document_, as_bytes(begin)));
        page.replaceKey("/Contents", streams);
    }

    // The empty name stands for the unseen font. References stay valid while more fonts are added,
    // as a std::map does not move its elements.
    pdfobj::CarriedFont& font_in(const std::string& typeface) {
        const auto known = fonts_.find(typeface);
        return known != fonts_.end() ? known->second
                                     : fonts_.emplace(typeface, word_font(typeface)).first->second;
    }

    std::string write_words(QPDFObjectHandle page, const std::vector<LayerWord>& words) {
        std::string out, last_choice;
        for (std::size_t i = 0; i < words.size(); ++i) {
            const auto& [text, place, look, is_certain] = words[i];
            constexpr double smallest = 0.1;  // points
            // The negation also skips words whose width or size is not a number.
            if (!(place.width > smallest && place.size > smallest)) continue;
            // A doubtful word stays invisible even when its look is known; the look then goes into
            // its mark, for later.
            const bool is_seen = look && is_certain;
            pdfobj::CarriedFont& font = font_in(is_seen ? look->typeface : "");
            // From the top of its tall letters to the bottom of its deep ones the unseen font
            // measures an em.
            const double size =
                std::round(10 * std::clamp(is_seen ? look->size : place.size, 1.0, 400.0)) / 10;
            std::string choice = pdfobj::add_resource(page, "/Font", font.object(document_)) + ' ' +
                                 number(size) + "Tf " + (is_seen ? "0 Tr\n" : "3 Tr\n");
            if (is_seen) choice += colour_operation(look->ink);
            // Font, size, mode and colour stay in force until changed, so they are written only
            // where they differ from those of the word before.
            if (choice != last_choice) out += last_choice = choice;
            if (!is_certain) out += doubt_mark(look);
            const double natural = font.width(text) * size;
            // Makes the text as wide as its picture: 30 points of natural width in a place of 33
            // give 1.1, written as 110 percent. Text with next to no width of its own is not
            // stretched.
            const double stretch =
                natural > 0.01 ? std::clamp(place.width / natural, 0.05, 20.0) : 1;
            out += number(100 * stretch) + "Tz ";
            const auto [x, y] = place.direction;
            // Finer steps than for positions, as with hundredths a slight slant such as 0.0123
            // would be off by a fifth along the whole word.
            for (const double part : {x, y, -y, x})
                out += number(part, 10'000);
            out += number(place.origin.x) + number(place.origin.y) + "Tm ";
            // The space stands at the right also where text runs to the left, so that the word
            // begins where its ink does.
            std::string letters = font.show(text);
            if (i + 1 < words.size() && is_space_needed(place, words[i + 1].place)) {
                // Drops the end of one string and the beginning of the other, so that word and
                // space become a single string for one Tj.
                letters.pop_back();
                letters += font.show(" ").substr(1);
            }
            out += letters + "Tj\n";
            if (!is_certain) out += "EMC\n";
        }
        // Nothing at all instead of an empty text object, by which write sees that there is
        // nothing to append.
        return out.empty() ? out : "BT\n" + out + "ET\n";
    }

    const pdfobj::Document& document_;
    pdfobj::PageStamps stamps_;
    std::map<std::string, pdfobj::CarriedFont> fonts_;  // by typeface
};

}  // namespace

// One writer for all layers, so that pages share their fonts. A page number outside the document
// makes `at` throw.
void write_layers(const pdfobj::Document& document, const std::vector<PageLayer>& layers) {
    LayerWriter writer(document);
    const std::vector<QPDFObjectHandle> pages = pdfobj::read_pages(document);
    for (const PageLayer& layer : layers)
        writer.write(pages.at(layer.page), layer);
    writer.finish();
}

}  // namespace orvan::ocr

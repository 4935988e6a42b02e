#include "text_layer.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "base/fonts/dejavu.h"
#include "base/numbers.h"
#include "old_layer.h"
#include "pdf/image_blanking.h"
#include "pdfobj/carried_font.h"
#include "pdfobj/operand.h"
#include "pdfobj/page_painting.h"
#include "pdfobj/page_stamps.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/resources.h"
#include "pdfobj/stream_data.h"
#include "pdfobj/structure/page_annotations.h"
#include "pdfobj/structure/page_frame.h"
#include "scan_shrinking.h"

namespace orvan::ocr {

namespace {

using pdfobj::matrix_operands;

// As short as it can be, with so many steps to the unit.
std::string number(double value, double steps = 100) {
    return pdf_real(std::round(value * steps) / steps) + ' ';
}

std::string colour_operation(const Colour& colour) {
    std::string text;
    for (const std::uint8_t part : colour)
        text += number(part / 255.0, 1000);
    return text + "rg\n";
}

std::string area_operation(const PaintedArea& painted) {
    const Rect& area = painted.area;
    return colour_operation(painted.colour) + number(area.left) + number(area.bottom) +
           number(area.width()) + number(area.height()) + "re f\n";
}

class LayerWriter {
  public:
    explicit LayerWriter(const pdfobj::Document& document)
        : document_(document), stamps_(document) {}

    void write(QPDFObjectHandle page, const PageLayer& layer) {
        remove_invisible_text(document_, page);
        const Matrix to_page = pdfobj::displayed_visible_frame(page).to_page();
        if (layer.downsample_dpi) shrink_scan(document_, page, *layer.downsample_dpi);
        Matrix placing = to_page;
        // Something may have been marked or noted while the page was read.
        const bool may_turn = pdfobj::page_annot_refs(page).empty();
        if (layer.straightening && layer.straightens_scan && may_turn) {
            turn_content(page, to_page, *layer.straightening);
        } else if (layer.straightening) {
            placing = pdfobj::inverse_of(*layer.straightening).value_or(Matrix()).then(to_page);
        }
        const bool is_ink_gone = take_ink_out(page, layer, placing);
        const std::string content = content_of(page, layer, is_ink_gone);
        if (!content.empty()) {
            stamps_.append(page, "q " + matrix_operands(placing) + "cm\n" + content + "Q\n");
        }
        if (layer.rotation) {
            page.replaceKey("/Rotate", QPDFObjectHandle::newInteger(*layer.rotation));
        }
    }

    // When all pages are written.
    void finish() {
        for (pdfobj::CarriedFont* font : {&unseen_, &regular_, &bold_})
            font->embed(document_);
    }

  private:
    // All of it, so that nothing moves against anything else. Pictures keep every pixel.
    void turn_content(QPDFObjectHandle page, const Matrix& to_page, const Matrix& turn) {
        const std::optional<Matrix> from_page = pdfobj::inverse_of(to_page);
        if (!from_page) return;
        stamps_.append(page, "Q\n");
        const std::string begin =
            "q " + matrix_operands(from_page->then(turn).then(to_page)) + "cm\n";
        QPDFObjectHandle streams = pdfobj::own_content_array(page);
        streams.insertItem(0, pdfobj::new_stream(document_, as_bytes(begin)));
        page.replaceKey("/Contents", streams);
    }

    // What a word replaced must not stay below it: once somebody has changed a name, nobody may
    // find the former one. False when the page's only picture cannot be changed.
    bool take_ink_out(QPDFObjectHandle page, const PageLayer& layer, const Matrix& placing) const {
        const std::optional<Matrix> to_layer = pdfobj::inverse_of(placing);
        if (layer.painted_over.empty() || !to_layer) return false;
        const pdfobj::PageContent content = pdfobj::page_content(page);
        pdfobj::FontTable no_fonts([](const std::string&, char32_t) { return 0.0; });
        const pdfobj::PagePainting painting = pdfobj::read_painting(page, content.text, no_fonts);
        const auto is_drawn = [](const pdfobj::PaintedShape& shape) { return shape.name == "Do"; };
        const auto drawn = std::ranges::find_if(painting.shapes, is_drawn);
        if (!content.whole || std::ranges::count_if(painting.shapes, is_drawn) != 1) return false;
        QPDFObjectHandle picture =
            pdfobj::resource(pdfobj::inherited(page, "/Resources"), "/XObject", drawn->object);
        if (!picture.isImage(false)) return false;
        Boxes areas;
        for (const PaintedArea& painted : layer.painted_over)
            areas.push_back(painted.area);
        const pdf::ImageVerdict verdict = pdf::ImageBlanking(document_, areas, pdf::Filling::Paper)
                                              .treat({picture, drawn->matrix.then(*to_layer)});
        if (!verdict.blanked) return false;
        // The only one that the page names from then on, or the file would keep the former one.
        pdfobj::own_resources(page);
        page.getKey("/Resources")
            .replaceKey("/XObject", QPDFObjectHandle::newDictionary(
                                        {{pdfobj::name_operand(drawn->object), *verdict.blanked}}));
        return true;
    }

    std::string content_of(QPDFObjectHandle page, const PageLayer& layer, bool is_ink_gone) {
        std::string content = write_words(page, layer.invisible, false);
        for (const PaintedArea& area : layer.painted_over)
            content += is_ink_gone ? "" : area_operation(area);
        return content + write_words(page, layer.visible, true);
    }

    std::string write_words(QPDFObjectHandle page, const std::vector<LayerWord>& words,
                            bool are_visible) {
        std::string out, last_choice;
        for (const auto& [text, place, is_bold, colour] : words) {
            constexpr double smallest = 0.1;  // points
            if (!(place.width > smallest && place.size > smallest)) continue;
            pdfobj::CarriedFont& font = !are_visible ? unseen_ : is_bold ? bold_ : regular_;
            // From the top of its tall letters to the bottom of its deep ones this font measures an
            // em.
            const double size = std::round(10 * std::clamp(place.size, 1.0, 400.0)) / 10;
            const std::string choice = pdfobj::add_resource(page, "/Font", font.object(document_)) +
                                       ' ' + number(size) + "Tf ";
            if (choice != last_choice) out += last_choice = choice;
            if (are_visible) out += colour_operation(colour);
            const double natural = font.width(text) * size;
            const double stretch =
                natural > 0.01 ? std::clamp(place.width / natural, 0.05, 20.0) : 1;
            out += number(100 * stretch) + "Tz ";
            const auto [x, y] = place.direction;
            for (const double part : {x, y, -y, x})
                out += number(part, 10'000);
            out += number(place.origin.x) + number(place.origin.y) + "Tm ";
            // Without the space some programs run a word together with the next one. It stands at
            // the right also where text runs to the left, so that the word begins where its ink
            // does.
            std::string letters = font.show(text);
            letters.pop_back();
            out += letters + font.show(" ").substr(1) + "Tj\n";
        }
        if (out.empty()) return out;
        return (are_visible ? "BT 0 Tr\n" : "BT 3 Tr\n") + out + "ET\n";
    }

    const pdfobj::Document& document_;
    pdfobj::PageStamps stamps_;
    pdfobj::CarriedFont unseen_{fonts::dejavu_sans(), "DejaVuSans",
                                pdfobj::CarriedFont::Missing::AsBoxes};
    pdfobj::CarriedFont regular_{fonts::dejavu_sans(), "DejaVuSans"};
    pdfobj::CarriedFont bold_{fonts::dejavu_sans_bold(), "DejaVuSans-Bold"};
};

}  // namespace

void write_layers(const pdfobj::Document& document, const std::vector<PageLayer>& layers) {
    LayerWriter writer(document);
    const std::vector<QPDFObjectHandle> pages = pdfobj::read_pages(document);
    for (const PageLayer& layer : layers)
        writer.write(pages.at(layer.page), layer);
    writer.finish();
}

}  // namespace orvan::ocr

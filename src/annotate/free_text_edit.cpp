/*
 * Draws an existing text box anew for other words. read_box takes the old drawing apart into the
 * style of its words and a rest, such as a frame; redraw_free_text wraps the new words, enlarges
 * the box where they need it and draws them; with_rest puts the kept rest beneath. Such a pair is
 * stored as two named parts, which read_box finds again at the next edit, so the forms do not nest
 * deeper each time. The old drawing has to be read before the new one replaces it.
 */
#include "free_text_edit.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "pdfobj/appearances/free_text.h"
#include "pdfobj/appearances/shown.h"
#include "pdfobj/page_painting.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/stream_data.h"
#include "pdfobj/structure/annotation_places.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/structure/page_frame.h"

namespace orvan::annotate {

using pdfobj::entry_of;

namespace {

// What is drawn around the words, and those, in boxes that other programs have made.
constexpr const char* rest_name = "/Rest";
// Both names are keys in /XObject and, slash included, operands of Do. Boxes drawn earlier are
// recognised by them.
constexpr const char* words_name = "/Words";

pdfobj::FreeTextStyle style_of(const pdfobj::PaintedText& text) {
    const Matrix matrix = text.matrix.then(text.state->matrix);
    const std::string colors =
        std::string(text.state->fill_space) + " " + std::string(text.state->fill);
    pdfobj::FreeTextStyle style = pdfobj::read_free_text_style(colors);
    // The size as it is seen: the font size times the length of the upward vector after both
    // matrices. Size 10 with c 0 and d 1.2 gives 12; with c -1 and d 0, for words on their side,
    // it stays 10.
    style.size = static_cast<float>(text.state->font_size * std::hypot(matrix.c, matrix.d));
    return style;
}

// How a box is drawn.
struct DrawnBox {
    pdfobj::FreeTextStyle style;                          // of the words
    QPDFObjectHandle rest = QPDFObjectHandle::newNull();  // all else, if there is anything
};

// `stated` is the style that holds where the drawing shows no words.
DrawnBox read_box(QPDFObjectHandle form, const pdfobj::FreeTextStyle& stated) {
    DrawnBox box{stated};
    Bytes data;
    if (!form.isStream() || !pdfobj::append_decoded_data(data, form)) return box;
    QPDFObjectHandle parts = entry_of(form.getDict().getKey("/Resources"), "/XObject");
    // A box put together by with_rest: the style comes from its words, and only the rest is kept,
    // as the whole form would bring back the old words.
    if (QPDFObjectHandle words = entry_of(parts, words_name); words.isStream()) {
        return {read_box(words, stated).style, parts.getKey(rest_name)};
    }
    const std::string_view content = as_text(data);
    pdfobj::FontTable fonts([](const std::string&, char32_t) { return 0.5; });
    const auto painting = pdfobj::read_painting(form.getDict(), content, fonts);
    // The first text decides for all of them.
    if (!painting.texts.empty()) box.style = style_of(painting.texts.front());
    if (painting.shapes.empty()) return box;
    std::string rest;
    // Copies what lies between the texts. Of 100 bytes with texts at 20 to 40 and 60 to 70, these
    // are 0 to 20, 40 to 60 and, after the loop, 70 to 100. The texts must come in the order of
    // the content.
    std::size_t copied = 0;
    for (const pdfobj::PaintedText& text : painting.texts) {
        rest += content.substr(copied, text.begin - copied);
        copied = text.end;
    }
    box.rest = form.copyStream();
    pdfobj::replace_data(box.rest, as_bytes(rest += content.substr(copied)));
    return box;
}

// The words with all else that the box, which is at `rect` now, was drawn with.
QPDFObjectHandle with_rest(const pdfobj::Document& document, QPDFObjectHandle words,
                           QPDFObjectHandle rest, const Rect& rect) {
    // A passing annotation, by which shown_appearance works out how the rest fits the box's
    // present size. It lies at 0 0 because the result is drawn inside a new form, not on the page.
    const auto shown = pdfobj::shown_appearance(QPDFObjectHandle::newDictionary(
        {{"/Rect", pdfobj::rect_array_object({0, 0, rect.width(), rect.height()})},
         {"/AP", QPDFObjectHandle::newDictionary({{"/N", rest}})}}));
    if (!shown) return words;
    QPDFObjectHandle parts =
        QPDFObjectHandle::newDictionary({{rest_name, shown->form}, {words_name, words}});
    // The rest is painted first, or a filled frame would cover the words.
    return pdfobj::new_form_xobject(
        document, QPDFObjectHandle::newDictionary({{"/XObject", parts}}),
        pdfobj::drawing_of(*shown, rest_name) + words_name + " Do",
        static_cast<float>(rect.width()), static_cast<float>(rect.height()));
}

}  // namespace

// Writes the appearance and, if the box has to grow, /Rect; the caller sees to /Contents.
void redraw_free_text(const pdfobj::Document& document, QPDFObjectHandle page,
                      QPDFObjectHandle annotation, const std::string& text) {
    const std::optional<Rect> old_rect = pdfobj::read_rect(annotation.getKey("/Rect"));
    if (!old_rect) return;
    Rect rect = old_rect->normalised();
    std::vector<double> margins = pdfobj::numbers_in(annotation.getKey("/RD"));
    if (margins.size() != 4) margins = {0, 0, 0, 0};
    // Refers to rect, so a second call after the box has grown gives the larger area. A box of 100
    // by 40 with margins of 2 gives 2 2 98 38; margins that leave nothing are ignored.
    const auto text_area = [&] {
        const Rect area{margins[0], margins[1], rect.width() - margins[2],
                        rect.height() - margins[3]};
        return area.empty() ? Rect{0, 0, rect.width(), rect.height()} : area;
    };

    QPDFObjectHandle stated = annotation.getKey("/DA");
    QPDFObjectHandle old_form = entry_of(annotation.getKey("/AP"), "/N");
    // The words may be of another colour than the frame, which is the one that some programs state.
    DrawnBox drawn = read_box(
        old_form, pdfobj::read_free_text_style(stated.isString() ? stated.getStringValue() : ""));
    drawn.style.opacity = static_cast<float>(
        std::clamp(pdfobj::number_of(annotation.getKey("/CA")).value_or(1), 0.0, 1.0));
    const pdfobj::PageFrame frame = pdfobj::displayed_media_frame(page);
    const pdfobj::PageFrame area{text_area(), frame.quarter_turns};
    const std::vector<std::string> lines =
        pdfobj::wrapped_free_text(text, drawn.style.size, static_cast<float>(area.width()));
    const double missing =
        pdfobj::free_text_box_metrics(lines, drawn.style.size).height - area.height();
    // The box never shrinks, and a difference of up to 0.01 does not count.
    if (missing > 0.01) {
        // The lower side as displayed.
        double* const sides[] = {&rect.bottom, &rect.right, &rect.top, &rect.left};
        // The turns, 0 to 3, are the index of the side. Right and top grow by adding, the others
        // by subtracting: on a page turned once, words 50 high in an area of 40 move the right
        // side by 10.
        const int side = frame.quarter_turns;
        *sides[side] += side == 1 || side == 2 ? missing : -missing;
        annotation.replaceKey("/Rect", pdfobj::rect_array_object(rect));
    }

    // Without a drawing, that is all that we show of the box. Our own have their text's colour
    // there.
    const auto ground = pdfobj::color_of(pdfobj::numbers_in(annotation.getKey("/C")));
    const Rect grown = text_area();
    const bool is_ours = pdfobj::is_free_text_form(old_form);
    QPDFObjectHandle words = pdfobj::new_free_text_form(
        document, lines, drawn.style,
        {static_cast<float>(rect.width()), static_cast<float>(rect.height()), grown,
         frame.quarter_turns,
         is_ours ? pdfobj::FreeTextPlace::AtBottom : pdfobj::FreeTextPlace::AtTop},
        ground && !old_form.isStream()
            ? pdfobj::drawn_color(*ground, "rg") + pdfobj::drawn_rectangle(grown) + "f "
            : "");
    pdfobj::set_appearance(
        annotation, drawn.rest.isNull() ? words : with_rest(document, words, drawn.rest, rect));
}

}  // namespace orvan::annotate

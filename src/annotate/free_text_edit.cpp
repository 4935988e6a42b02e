#include "free_text_edit.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "pdfobj/appearances/free_text.h"
#include "pdfobj/appearances/shown.h"
#include "pdfobj/content_stream.h"
#include "pdfobj/operand.h"
#include "pdfobj/page_painting.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/stream_data.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/structure/page_frame.h"

namespace orvan::annotate {

using pdfobj::drawn_number;
using pdfobj::DrawnColor;
using pdfobj::entry_of;

namespace {

float number_or(QPDFObjectHandle object, float otherwise) {
    return static_cast<float>(pdfobj::number_of(object).value_or(otherwise));
}

std::vector<float> numbers_in(QPDFObjectHandle list) {
    std::vector<float> numbers;
    for (int i = 0; list.isArray() && i < list.getArrayNItems(); ++i)
        numbers.push_back(number_or(list.getArrayItem(i), 0));
    return numbers;
}

float border_width(QPDFObjectHandle annotation) {
    QPDFObjectHandle style = annotation.getKey("/BS");
    if (style.isDictionary()) return number_or(style.getKey("/W"), 1);
    const std::vector<float> border = numbers_in(annotation.getKey("/Border"));
    return border.size() >= 3 ? border[2] : 1;
}

// What is drawn around the words, and those, in boxes that other programs have made.
constexpr const char* rest_name = "/Rest";
constexpr const char* words_name = "/Words";

// How a box is drawn.
struct DrawnBox {
    pdfobj::FreeTextStyle style;  // of the words
    QPDFObjectHandle rest;        // all else; null when there is nothing
};

// None where the drawing shows no words itself.
std::optional<DrawnBox> read_box(QPDFObjectHandle form) {
    Bytes data;
    if (!form.isStream() || !pdfobj::append_decoded_data(data, form)) return std::nullopt;
    QPDFObjectHandle parts = entry_of(form.getDict().getKey("/Resources"), "/XObject");
    if (QPDFObjectHandle words = entry_of(parts, words_name); words.isStream()) {
        std::optional<DrawnBox> box = read_box(words);
        if (box) box->rest = parts.getKey(rest_name);
        return box;
    }
    const std::string_view content = as_text(data);
    pdfobj::FontTable fonts([](const std::string&, char32_t) { return 0.5; });
    const auto painting = pdfobj::read_painting(form.getDict(), content, fonts);
    if (painting.texts.empty()) return std::nullopt;
    const pdfobj::PaintedText& first = painting.texts.front();
    const Matrix matrix = first.matrix.then(first.state->matrix);
    DrawnBox box{.style = {}, .rest = QPDFObjectHandle::newNull()};
    box.style.size = static_cast<float>(first.state->font_size * std::hypot(matrix.c, matrix.d));
    for (const std::string_view color : {first.state->fill_space, first.state->fill}) {
        pdfobj::for_each_operation(color, [&](const pdfobj::Operation& operation) {
            const auto values = pdfobj::number_operands(operation.operands);
            if (operation.name != "cs")
                box.style.color =
                    pdfobj::color_of({values.begin(), values.end()}).value_or(box.style.color);
            return true;
        });
    }
    if (painting.shapes.empty()) return box;
    std::string rest;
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
    const auto shown = pdfobj::shown_appearance(QPDFObjectHandle::newDictionary(
        {{"/Rect", pdfobj::rect_array_object({0, 0, rect.width(), rect.height()})},
         {"/AP", QPDFObjectHandle::newDictionary({{"/N", rest}})}}));
    if (!shown) return words;
    QPDFObjectHandle parts =
        QPDFObjectHandle::newDictionary({{rest_name, shown->form}, {words_name, words}});
    return pdfobj::new_form_xobject(
        document, QPDFObjectHandle::newDictionary({{"/XObject", parts}}),
        pdfobj::drawing_of(*shown, rest_name) + words_name + " Do",
        static_cast<float>(rect.width()), static_cast<float>(rect.height()));
}

// The box itself, and the line from it to what it is about.
std::string draw_box(QPDFObjectHandle annotation, const Rect& rect, const Rect& area,
                     const DrawnColor& line_color) {
    const auto box = [&](double inset) {
        return drawn_number(area.left + inset) + drawn_number(area.bottom + inset) +
               drawn_number(area.width() - 2 * inset) + drawn_number(area.height() - 2 * inset) +
               "re ";
    };
    std::string content;
    if (const auto fill = pdfobj::color_of(numbers_in(annotation.getKey("/C")))) {
        content += pdfobj::drawn_color(*fill, "rg") + box(0) + "f ";
    }
    const float width = border_width(annotation);
    if (width <= 0) return content;
    content +=
        pdfobj::drawn_color(line_color, "RG") + drawn_number(width) + "w " + box(width / 2) + "S ";
    const std::vector<float> callout = numbers_in(annotation.getKey("/CL"));
    for (std::size_t i = 0; i + 2 <= callout.size(); i += 2) {
        content += drawn_number(callout[i] - rect.left) +
                   drawn_number(callout[i + 1] - rect.bottom) + (i == 0 ? "m " : "l ");
    }
    return callout.size() < 2 ? content : content + "S ";
}

}  // namespace

void redraw_free_text(const pdfobj::Document& document, QPDFObjectHandle page,
                      QPDFObjectHandle annotation, const std::string& text) {
    const std::optional<Rect> old_rect = pdfobj::read_rect(annotation.getKey("/Rect"));
    if (!old_rect) return;
    Rect rect = old_rect->normalised();
    std::vector<float> margins = numbers_in(annotation.getKey("/RD"));
    if (margins.size() != 4) margins = {0, 0, 0, 0};
    const auto text_area = [&] {
        const Rect area{margins[0], margins[1], rect.width() - margins[2],
                        rect.height() - margins[3]};
        return area.empty() ? Rect{0, 0, rect.width(), rect.height()} : area;
    };

    QPDFObjectHandle appearance = annotation.getKey("/DA");
    pdfobj::FreeTextLook look =
        pdfobj::read_free_text_look(appearance.isString() ? appearance.getStringValue() : "");
    QPDFObjectHandle old_form = entry_of(annotation.getKey("/AP"), "/N");
    std::optional<DrawnBox> drawn = read_box(old_form);
    if (drawn) look.text = drawn->style;  // other programs keep it elsewhere as well
    look.text.opacity = std::clamp(number_or(annotation.getKey("/CA"), 1), 0.0f, 1.0f);
    const pdfobj::PageFrame frame = pdfobj::displayed_media_frame(page);
    const bool is_sideways = frame.quarter_turns % 2 == 1;
    const Rect area = text_area();
    const double width = is_sideways ? area.height() : area.width();
    const double height = is_sideways ? area.width() : area.height();
    const std::vector<std::string> lines =
        pdfobj::wrapped_free_text(text, look.text.size, static_cast<float>(width));
    const double missing = pdfobj::free_text_box_metrics(lines, look.text.size).height - height;
    if (missing > 0.01) {
        // The lower side as displayed.
        double* const sides[] = {&rect.bottom, &rect.right, &rect.top, &rect.left};
        const int side = frame.quarter_turns;
        *sides[side] += side == 1 || side == 2 ? missing : -missing;
        annotation.replaceKey("/Rect", pdfobj::rect_array_object(rect));
    }

    const bool is_ours = pdfobj::is_free_text_form(old_form);
    const Rect grown = text_area();
    QPDFObjectHandle words = pdfobj::new_free_text_form(
        document, lines, look.text,
        {static_cast<float>(rect.width()), static_cast<float>(rect.height()), grown,
         frame.quarter_turns,
         is_ours ? pdfobj::FreeTextPlace::AtBottom : pdfobj::FreeTextPlace::AtTop},
        drawn ? "" : draw_box(annotation, rect, grown, look.line));
    const bool has_rest = drawn && !drawn->rest.isNull();
    pdfobj::set_appearance(annotation,
                           has_rest ? with_rest(document, words, drawn->rest, rect) : words);
}

}  // namespace orvan::annotate

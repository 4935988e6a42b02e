#include "new_button.h"

#include <algorithm>
#include <utility>

#include "button_appearance.h"
#include "default_appearance.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/structure/widgets.h"
#include "pdfobj/syntax.h"
#include "pdfobj/text_string.h"
#include "shown_value.h"
#include "widget_frame.h"
#include "widget_look.h"

namespace orvan::forms {

namespace {

using pdfobj::drawn_number;

// The signs that buttons are ticked with, by their codes in ZapfDingbats, and their widths in ems.
constexpr std::pair<char, double> signs[] = {{'4', 0.846}, {'8', 0.760}, {'l', 0.791},
                                             {'n', 0.761}, {'u', 0.788}, {'H', 0.816}};

std::string tick(const WidgetFrame& frame, const std::string& colour, char sign) {
    const auto* const known = std::ranges::find(signs, sign, &std::pair<char, double>::first);
    const auto& [code, width] = known == std::end(signs) ? signs[0] : *known;
    const double size = std::min(frame.width, frame.height) * 0.8;
    constexpr double middle = 0.35;  // of the signs above their line, in ems
    return "q BT " + colour + "/ZaDb " + drawn_number(size) + "Tf " +
           drawn_number((frame.width - size * width) / 2) +
           drawn_number(frame.height / 2 - size * middle) + "Td (" + code + ") Tj ET Q";
}

QPDFObjectHandle states_of(QPDFObjectHandle widget) {
    return pdfobj::entry_of(pdfobj::entry_of(widget, "/AP"), "/N");
}

void name_state(QPDFObjectHandle widget) {
    QPDFObjectHandle field = pdfobj::field_of_widget(widget);
    // The value of a group means the button that is chosen, though it fits all of them.
    const bool is_chosen = widget.getKey("/AS").isNameAndEquals("/");
    rename_on_state(widget, is_chosen ? field : widget, free_on_state(field));
}

void show_state(QPDFObjectHandle widget, const std::string& state) {
    widget.replaceKey("/AS", QPDFObjectHandle::newName(state));
}

// Whether the value of the widget's field is the state of another one, or none.
bool means_another(QPDFObjectHandle widget) {
    const std::string value = value_text(widget);
    QPDFObjectHandle field = pdfobj::field_of_widget(widget);
    constexpr std::size_t most_buttons = 1000;
    return value == "Off" ||
           (pdfobj::kids_len(field) < most_buttons &&
            std::ranges::any_of(pdfobj::values_under(field, "/Kids"),
                                [&](const QPDFObjectHandle& button) {
                                    return pdfobj::widget_on_state(button) == value;
                                }));
}

}  // namespace

bool has_state(const pdfobj::Glance& widget, const std::string& state) {
    QPDFObjectHandle value = pdfobj::inherited_field_attribute(widget, "/V");
    return value.isName() ? pdfobj::name_text(value.getName()) == state
                          : pdfobj::pdf_object_text(value) == state;
}

std::function<void()> mend_for(QPDFObjectHandle widget) {
    const std::string state = "/" + pdfobj::widget_on_state(widget).value_or("Yes");
    QPDFObjectHandle look = pdfobj::entry_of(states_of(widget), state);
    if (look.isNull()) return nullptr;
    // Poppler takes a list of looks that stands in an object of its own for a single one.
    if (states_of(widget).isIndirect())
        return [=] { own_dictionary(own_dictionary(widget, "/AP"), "/N"); };
    // Some programs give the chosen state no name.
    if (state == "/") return [=] { name_state(widget); };
    // Others change the value or the look alone. The value counts, unless it means no button.
    const bool is_seen = widget.getKey("/AS").isNameAndEquals(state);
    const bool is_chosen = has_state(widget, state.substr(1));
    if (is_chosen && !is_seen) return [=] { show_state(widget, state); };
    if (is_seen && !is_chosen && means_another(widget)) return [=] { show_state(widget, "/Off"); };
    if (is_seen && value_text(widget).empty())
        return [=] {
            pdfobj::field_of_widget(widget).replaceKey("/V", QPDFObjectHandle::newName(state));
        };
    // Or they state Latin letters for the font of the signs, which has none.
    QPDFObjectHandle resources = look.isStream() ? look.getDict().getKey("/Resources") : look;
    QPDFObjectHandle signs = pdfobj::entry_of(pdfobj::entry_of(resources, "/Font"), "/ZaDb");
    if (pdfobj::entry_of(signs, "/Encoding").isName())
        return [=]() mutable { signs.removeKey("/Encoding"); };
    return nullptr;
}

void set_states(QPDFObjectHandle widget, QPDFObjectHandle on, QPDFObjectHandle off) {
    const std::string on_state = "/" + pdfobj::widget_on_state(widget).value_or("Yes");
    const QPDFObjectHandle states =
        QPDFObjectHandle::newDictionary({{on_state, on}, {"/Off", off}});
    widget.replaceKey("/AP", QPDFObjectHandle::newDictionary({{"/N", states}}));
}

void tick_for(QPDFObjectHandle widget, const std::string& value) {
    const std::string state = pdfobj::widget_on_state(widget).value_or("Yes");
    show_state(widget, state == value ? "/" + state : "/Off");
}

void draw_new_states(const pdfobj::Document& document, QPDFObjectHandle widget,
                     FormFieldKind kind) {
    const std::string sign = read_mk_caption(widget).value_or("");
    const bool is_round = kind == FormFieldKind::RadioButton && (sign.empty() || sign == "l");
    const WidgetFrame frame = draw_widget_frame(widget, is_round);
    const std::string colour = colour_operator_of(read_field_da(document, widget));
    const double radius = std::min(frame.width, frame.height) / 4;
    const std::string mark =
        is_round ? "q " + colour + circle_path({frame.width / 2, frame.height / 2}, radius) + "f Q"
                 : tick(frame, colour, sign.empty() ? '4' : sign[0]);
    const auto new_form = [&](const std::string& content) {
        return new_widget_form(
            document, frame,
            QPDFObjectHandle::parse("<< /Font << /ZaDb << /Type /Font /Subtype /Type1 "
                                    "/BaseFont /ZapfDingbats >> >> >>"),
            content);
    };
    set_states(widget, new_form(frame.content + mark), new_form(frame.content));
    const std::string state = pdfobj::widget_on_state(widget).value_or("Yes");
    widget.replaceKey("/AS",
                      QPDFObjectHandle::newName("/" + (has_state(widget, state) ? state : "Off")));
}

}  // namespace orvan::forms

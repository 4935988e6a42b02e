/*
 * Draws buttons anew and tells whether a button's present drawing could be had again that way.
 * draw_button() takes one of two paths: a widget that still has the look of a new one gets the
 * fixed drawings of draw_first_look(), any other the general drawing that follows its settings.
 * is_drawn_here() sends a copy of the widget through draw_button() and compares the content, so a
 * change to either path also changes which existing buttons it recognises.
 */
#include "button_drawing.h"

#include <algorithm>
#include <cmath>

#include "base/unicode.h"
#include "form_defaults.h"
#include "forms/appearance.h"
#include "forms/button_appearance.h"
#include "forms/default_appearance.h"
#include "forms/field_flags.h"
#include "forms/new_button.h"
#include "forms/widget_look.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/resources.h"
#include "pdfobj/stream_data.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/structure/page_frame.h"

namespace orvan::forms {

namespace {

// The look that new buttons begin with: black lines, no ground, upright.
bool has_first_look(const pdfobj::Document& document, QPDFObjectHandle widget, FormFieldKind kind) {
    const std::string da = read_field_da(document, widget);
    QPDFObjectHandle look = pdfobj::entry_of(widget, "/MK");
    if (!look.isDictionary() || parse_da_colour(da) != DrawnColor{}) return false;
    // The caption may differ between buttons of the first look, so /CA is taken out before the
    // comparison, from a copy because the widget has to keep it.
    look = look.shallowCopy();
    if (kind == FormFieldKind::PushButton) {
        if (parse_da_font(da).size.value_or(0) != 0) return false;
        if (!encoded(read_mk_caption(widget).value_or(""), "windows-1252")) return false;
        look.removeKey("/CA");
    }
    // Compares the written form, so the match is strict: a further key such as /R or /BG, or a
    // width written as 1.0, leads to the general drawing.
    return look.unparseResolved() == "<< /BC [ 0 ] >>" &&
           pdfobj::entry_of(widget, "/BS").unparseResolved() == "<< /S /S /W 1 >>";
}

void draw_first_look(const pdfobj::Document& document, QPDFObjectHandle widget,
                     FormFieldKind kind) {
    const AcroFormDefaults defaults = ensure_acroform_defaults(document);
    const Rect rect = pdfobj::read_rect(widget.getKey("/Rect")).value_or(Rect());
    const auto width = static_cast<float>(std::abs(rect.width()));
    const auto height = static_cast<float>(std::abs(rect.height()));
    if (kind == FormFieldKind::PushButton) {
        // A height of 10 gives letters of 6, and one of 30 gives 12, the upper bound.
        const float size = std::clamp(0.6f * static_cast<float>(rect.height()), 4.0f, 12.0f);
        return pdfobj::set_appearance(
            widget, push_button_appearance_xobject(document, read_mk_caption(widget).value_or(""),
                                                   defaults.helvetica, width, height, size));
    }
    const auto draw =
        kind == FormFieldKind::Checkbox ? checkbox_appearance_content : radio_appearance_content;
    const auto look = [&](bool on) {
        return zadb_appearance_xobject(document, draw(on, width, height), defaults.zapf_dingbats,
                                       width, height);
    };
    set_states(widget, look(true), look(false));
}

// What is shown when the button is ticked, or always.
QPDFObjectHandle shown_form(QPDFObjectHandle widget) {
    // /N is a single stream where there are no states, else a dictionary with a stream for each.
    // "Yes" stands in when the widget names no ticked state.
    QPDFObjectHandle normal = pdfobj::entry_of(pdfobj::entry_of(widget, "/AP"), "/N");
    if (normal.isStream()) return normal;
    return pdfobj::entry_of(normal, "/" + pdfobj::widget_on_state(widget).value_or("Yes"));
}

std::optional<Bytes> content_of(QPDFObjectHandle form) {
    Bytes content;
    if (!form.isStream() || !pdfobj::append_decoded_data(content, form)) return std::nullopt;
    return content;
}

}  // namespace

void draw_button(const pdfobj::Document& document, QPDFObjectHandle widget) {
    const FormFieldKind kind = kind_of_field(widget);
    if (has_first_look(document, widget, kind)) return draw_first_look(document, widget, kind);
    if (kind != FormFieldKind::PushButton) return draw_new_states(document, widget, kind);
    // AppearanceWriter leaves a push button alone that has an appearance, so the old one must go
    // first.
    widget.removeKey("/AP");
    AppearanceWriter(document).draw({widget});
}

bool is_drawn_here(const pdfobj::Document& document, QPDFObjectHandle widget) {
    QPDFObjectHandle shown = shown_form(widget);
    const std::optional<Bytes> content = content_of(shown);
    // Without readable content and a box the answer is no. This also ensures that the comparison
    // at the end never takes two unreadable streams for equal.
    const auto box = content ? pdfobj::read_rect(shown.getDict().getKey("/BBox")) : std::nullopt;
    if (!box) return false;
    const Matrix matrix = pdfobj::matrix_of(shown.getDict().getKey("/Matrix"));
    // Drawn once more in the size that it was made for, the same must come out.
    QPDFObjectHandle copy = widget.shallowCopy();
    // The matrix may turn the box: one of 100 by 20 under a quarter turn needs a rectangle of 20
    // by 100.
    copy.replaceKey("/Rect", pdfobj::rect_array_object(matrix.bounds(*box)));
    draw_button(document, copy);
    return content_of(shown_form(copy)) == content;
}

}  // namespace orvan::forms

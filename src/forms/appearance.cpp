#include "appearance.h"

#include <algorithm>

#include "field_flags.h"
#include "new_button.h"
#include "pdfobj/structure/form_fields.h"
#include "pdfobj/structure/object_set.h"
#include "widget_look.h"

namespace orvan::forms {

void AppearanceWriter::draw(const std::vector<QPDFObjectHandle>& widgets) {
    pdfobj::ObjectSet drawn;
    for (const QPDFObjectHandle& widget : widgets) {
        const bool is_field =
            pdfobj::is_widget(widget) && !pdfobj::field_of_widget(widget).isNull();
        if (is_field && drawn.insert(pdfobj::id_of(widget)).second) draw_one(widget);
    }
    fonts_.finish();
}

void AppearanceWriter::finish(const std::vector<QPDFObjectHandle>& changed) {
    pdfobj::remove_xfa(pdfobj::form_of(document_));
    draw(changed);
}

void AppearanceWriter::draw_one(QPDFObjectHandle widget) {
    const FormFieldKind kind = kind_of_field(widget);
    const bool has_states = kind == FormFieldKind::Checkbox || kind == FormFieldKind::RadioButton;
    if (kind == FormFieldKind::Signature || kind == FormFieldKind::Unknown) return;
    if (!has_states && kind != FormFieldKind::PushButton)
        return note(widget, draw_text(widget, kind).shortcoming);
    if (has_nameless_state(widget)) return name_state(widget);
    if (has_appearance(widget)) return;
    if (has_states) return draw_new_states(document_, widget, kind);
    note(widget, draw_text(widget, kind).shortcoming);
}

// Several widgets of a field may have the same shortcoming.
void AppearanceWriter::note(QPDFObjectHandle widget,
                            const std::optional<std::string>& shortcoming) {
    const auto name = pdfobj::qualified_field_name(pdfobj::field_of_widget(widget));
    const bool is_known = std::ranges::any_of(shortcomings_, [&](const FieldMessage& other) {
        return other.field_name == name && other.message == shortcoming;
    });
    if (name && shortcoming && !is_known) shortcomings_.push_back({*name, *shortcoming});
}

}  // namespace orvan::forms

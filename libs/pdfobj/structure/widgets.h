#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "../glance.h"
#include "base/geometry.h"

namespace orvan::pdfobj {

// Fields as they stand on pages. A form may hold fields that no page shows, and pages widgets that
// the form does not list; people see the latter. Readers skip what they cannot use: a broken field
// never hides the sound ones.

bool is_widget(const Glance& annotation);

// Everywhere, or on the screen.
bool is_hidden(const Glance& annotation);

// The object, and the fields above it.
std::vector<Glance> with_parents(const Glance& object);

// The value of a key on the object or the nearest field above it; null when there is none.
QPDFObjectHandle inherited_field_attribute(const Glance& object, const std::string& key);

// The field that a widget shows, which may be the widget itself; null when it belongs to none.
QPDFObjectHandle field_of_widget(QPDFObjectHandle widget);
std::optional<Glance> glance_at_field(const Glance& widget);  // none instead of null

// "invoice.amount": the partial names from the top down. None for a field without any.
std::optional<std::string> qualified_field_name(const Glance& field);

struct FieldWidget {
    QPDFObjectHandle field;
    QPDFObjectHandle widget;
    std::size_t page_index = 0;
};

// All widgets of fields by page, hidden ones included. Call state_parents() first: else widgets
// that only their field knows of are missing.
std::vector<FieldWidget> collect_widgets(const Document& document);

struct WidgetSummary {
    std::string field_name;
    Rect rect;  // with its corners as they are stored
    Glance field;
    std::string field_type;  // "Tx", "Btn", "Ch", "Sig"
};

// None for what is no widget of a field, is hidden or too small to be seen.
std::optional<WidgetSummary> read_widget_summary(const Glance& annotation);

// The state, as a name without its slash, that ticks a check box or radio button.
std::optional<std::string> widget_on_state(QPDFObjectHandle widget);

struct FormFieldOption {
    std::string label;
    std::string export_value;
    bool operator==(const FormFieldOption&) const = default;
};

// None when the field has no options, or one that cannot be read.
std::optional<std::vector<FormFieldOption>> read_field_options(QPDFObjectHandle field);

// Of a choice field, whose value may be a list of them.
std::vector<std::string> value_texts(QPDFObjectHandle value);

// The indexes that the field states, else those of the options that its value names.
std::vector<std::uint32_t> read_selected_options(
    QPDFObjectHandle widget, const std::optional<std::vector<FormFieldOption>>& options);

std::size_t kids_len(QPDFObjectHandle field);

// The interactive form. Throws AppError when there is none.
QPDFObjectHandle form_of(const Document& document);

// Whether the document wants its viewers to draw all fields themselves. Each does so in its own
// way, and some lose ticks, formats and letters by it.
bool lets_viewers_draw(const Document& document);

}  // namespace orvan::pdfobj

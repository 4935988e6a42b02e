#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "base/page_values.h"
#include "pdfobj/appearances/form.h"
#include "pdfobj/structure/widgets.h"

namespace orvan::forms {

// What the page in the window knows about a form, and what it sends back.

using pdfobj::DrawnColor;
using pdfobj::FormFieldOption;

enum class FormFieldKind : std::uint8_t {
    Text,
    Checkbox,
    RadioButton,
    ComboBox,
    ListBox,
    PushButton,
    Signature,
    Unknown,
};

// How a list box shows its options: in rows, without gaps.
struct ListRows {
    std::size_t first = 0;  // the option at the top
    double size = 0;        // of the letters, in points
    double height = 0;      // of each row
    double top = 0;         // of the first one, below the upper edge
    int quarter_turns = 0;  // of the text, clockwise as displayed
};

// One widget that people can see. Widgets of one field share its name and value.
struct FormFieldRow {
    std::size_t page = 0;
    std::size_t annot_index = 0;  // see pdfobj::page_annot_refs
    std::string field_name;
    FormFieldKind kind = FormFieldKind::Unknown;
    NormRect rect;  // of the media box as displayed
    std::optional<std::string> value;
    std::optional<std::string> default_value;
    std::optional<bool> checked;                         // buttons with a state
    std::optional<std::string> on_state;                 // likewise
    std::optional<std::vector<std::uint32_t>> selected;  // combo and list boxes
    std::optional<std::vector<FormFieldOption>> options;
    std::optional<ListRows> rows;  // list boxes
    std::optional<std::string> tooltip;
    std::optional<std::uint32_t> max_len;
    std::optional<std::string> font_name;
    std::optional<float> font_size_pt;  // 0: as large as fits
    int alignment = 0;                  // 0 left, 1 centred, 2 right
    bool required = false;
    bool read_only = false;
    bool multiline = false;
    bool password = false;
    bool comb = false;
    bool editable_combo = false;
    bool multi_select = false;
    std::size_t tab_index = 0;
    bool reset_button = false;
    std::optional<std::string> caption;
    std::optional<DrawnColor> text_color;
    std::optional<DrawnColor> border_color;
    std::optional<DrawnColor> fill_color;
    std::optional<std::string> display_value;  // formatted
    bool calculated = false;
};

struct FormFieldListing {
    std::vector<FormFieldRow> fields;
    bool has_acroform = false;
    bool is_xfa = false;
    bool has_scripts = false;
    bool is_left_open = false;  // though the document is signed; other fields are read-only then
};

// The new value of a field.
struct TextValue {
    std::string text;  // empty: none
};
struct CheckedValue {
    bool checked = false;
};
struct SelectedOptions {
    std::vector<std::uint32_t> indices;  // in any order; what the field lacks is left out
    std::uint32_t first = 0;             // that a list box shows at its top
};
using FormFieldPatch = std::variant<TextValue, CheckedValue, SelectedOptions>;

// Why a value was not taken, or what people can't see of one that was.
struct FieldMessage {
    std::string field_name;
    std::string message;
};

// By index, each once, in the order in which they were first met.
using AffectedPages = std::vector<std::size_t>;

}  // namespace orvan::forms

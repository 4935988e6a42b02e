#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "base/page_values.h"
#include "forms/field_records.h"
#include "pdf/engine_document.h"

namespace orvan::forms {

// Making forms: fields are drawn, set up, arranged and removed. All of these run on the engine
// thread inside a changing request, answer the pages that look different, and throw AppError with
// the document as it was. A field is addressed by one of its widgets; see pdfobj::page_annot_refs.

struct FormFieldCreateOpts {
    std::optional<std::string> radio_group;   // the whole name of a group to join, or of a new one
    std::optional<std::string> export_value;  // the state that ticks a check box or radio button
};
AffectedPages create_form_field(pdf::EngineDocument& document, std::size_t page,
                                const NormRect& rect, FormFieldKind kind,
                                const FormFieldCreateOpts& opts);

// What is to change. Empty texts, lists and a length of 0 remove the property.
struct FormFieldPropsPatch {
    std::optional<std::string> name;  // partial or whole
    std::optional<std::string> tooltip;
    std::optional<bool> required;
    std::optional<bool> read_only;
    std::optional<bool> multiline;
    std::optional<bool> password;
    std::optional<bool> comb;
    std::optional<std::uint32_t> max_len;
    std::optional<std::vector<FormFieldOption>> options;
    std::optional<std::string> default_value;
    std::optional<float> font_size_pt;
    std::optional<std::uint8_t> alignment;
    std::optional<bool> editable_combo;
    std::optional<bool> multi_select;
    std::optional<std::string> export_value;
    std::optional<bool> checked_by_default;
    std::optional<std::vector<float>> text_color;  // black unless it has three parts
    std::optional<std::vector<float>> border_color;
    std::optional<std::vector<float>> fill_color;
    std::optional<std::string> caption;  // "Button" for the empty text
};
AffectedPages update_form_field(pdf::EngineDocument& document, std::size_t page,
                                std::size_t annot_index, const FormFieldPropsPatch& patch);

// Any annotation can be moved and deleted. All moves land or none.
struct FormFieldMove {
    std::size_t page = 0;
    std::size_t annot_index = 0;
    NormRect rect;
};
AffectedPages move_form_fields(pdf::EngineDocument& document,
                               const std::vector<FormFieldMove>& moves);
AffectedPages delete_form_field(pdf::EngineDocument& document, std::size_t page,
                                std::size_t annot_index);

// The copy lies a little below on the right and is the page's last annotation.
AffectedPages duplicate_form_field(pdf::EngineDocument& document, std::size_t page,
                                   std::size_t annot_index);

// Where Tab leads on a page: two orders that viewers work out themselves, or all widgets that can
// be seen by their indexes.
enum class ComputedTabOrder { Rows, Columns };
using TabOrderMode = std::variant<ComputedTabOrder, std::vector<std::uint64_t>>;
AffectedPages set_form_tab_order(pdf::EngineDocument& document, std::size_t page,
                                 const TabOrderMode& mode);

}  // namespace orvan::forms

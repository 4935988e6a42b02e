#pragma once

#include <string>

#include "field_records.h"

namespace orvan::forms {

// What a text field or combo box shows: the value as its format writes it, a combo box the label of
// the chosen option, a password dots.
struct ShownValue {
    std::string text;
    bool is_red = false;
    // Of a comb; 0 for other fields. Many forms state fewer than their own formats need, or than
    // are printed there: all letters are shown then, in as many cells.
    std::size_t cells = 0;
    // Of letters, where the field states one. None for a date or an insurance number that suits the
    // field's own format: it can't be too long for it, whatever the form says besides.
    std::size_t limit = 0;
    std::size_t letters = 0;
};

// As the file has it; empty where it has none.
std::string value_text(const pdfobj::Glance& field);

// To compare a value with its drawing. Lines may be broken anywhere, letters spread over cells, and
// Hebrew drawn from its end.
std::u32string letters_in(std::string_view text);

ShownValue read_shown_value(QPDFObjectHandle widget, FormFieldKind kind);

}  // namespace orvan::forms

#pragma once

#include <string>

#include "field_records.h"

namespace orvan::forms {

// What a text field or combo box shows: the value as its format writes it, a combo box the label of
// the chosen option, a password dots.
struct ShownValue {
    std::string text;
    bool is_formatted = false;  // and reads otherwise than the value, or may have to
    bool is_red = false;
};

ShownValue read_shown_value(QPDFObjectHandle widget, FormFieldKind kind);

}  // namespace orvan::forms

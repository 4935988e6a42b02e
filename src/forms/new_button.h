#pragma once

#include <functional>

#include "field_records.h"

namespace orvan::forms {

// What a check box or radio button shows when it is ticked, and when not.
void set_states(QPDFObjectHandle widget, QPDFObjectHandle on, QPDFObjectHandle off);

// Buttons show the state that has the name of their field's value.
void tick_for(QPDFObjectHandle widget, const std::string& value);

// Gives a check box or radio button that has no appearance one for each of its states, as its /MK
// wants them.
void draw_new_states(const pdfobj::Document& document, QPDFObjectHandle widget, FormFieldKind kind);

// Whether the field's value is this state of a button.
bool has_state(const pdfobj::Glance& widget, const std::string& state);

// What makes a button look as chosen as it is, to all viewers, without another drawing; null where
// nothing has to be done.
std::function<void()> mend_for(QPDFObjectHandle widget);

}  // namespace orvan::forms

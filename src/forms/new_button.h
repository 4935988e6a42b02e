#pragma once

#include "field_records.h"

namespace orvan::forms {

// What a check box or radio button shows when it is ticked, and when not.
void set_states(QPDFObjectHandle widget, QPDFObjectHandle on, QPDFObjectHandle off);

// Gives a check box or radio button that has no appearance one for each of its states, as its /MK
// wants them.
void draw_new_states(const pdfobj::Document& document, QPDFObjectHandle widget, FormFieldKind kind);

// Some programs give the chosen state of a button no name: then no viewer shows that it is chosen.
bool has_nameless_state(QPDFObjectHandle widget);
void name_state(QPDFObjectHandle widget);

// Whether the field's value is this state of a button.
bool has_state(const pdfobj::Glance& widget, const std::string& state);

// Others only say in the value that it is chosen, and leave the button as it looked before.
bool has_unseen_tick(QPDFObjectHandle widget);
void show_tick(QPDFObjectHandle widget);

}  // namespace orvan::forms

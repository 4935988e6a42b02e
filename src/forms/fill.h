#pragma once

#include <vector>

#include "field_index.h"
#include "field_records.h"

namespace orvan::forms {

// What a change has done to the fields.
struct FieldChanges {
    AffectedPages pages;
    std::vector<QPDFObjectHandle> widgets;    // to be drawn anew; none where nothing has changed
    std::vector<std::string> not_calculated;  // names of fields whose value may be wrong now

    void add_page(std::size_t page);
    void add(const FieldChanges& later);
};

// Stores a value in all fields that share the widget's name. It is taken as it is given: formats,
// lengths and the read-only flag are for who types it. Throws AppError.
FieldChanges fill_form_field(const FieldIndex& fields, QPDFObjectHandle widget,
                             const FormFieldPatch& patch);

// Puts the fields that the action of a button is for back to their default values, or empties them.
// No action is for all. Buttons that only do something and
// signatures stay.
FieldChanges reset_form_fields(const FieldIndex& fields, QPDFObjectHandle action);

}  // namespace orvan::forms

#pragma once

#include <vector>

#include "field_records.h"
#include "pdfobj/document.h"

namespace orvan::forms {

// All fields of one name share their value.
struct FilledFields {
    AffectedPages pages;
    std::vector<QPDFObjectHandle> widgets;  // that show the new value
};

// Stores a value as it is given: no format, length or read-only flag is looked at. Throws AppError.
FilledFields fill_form_field(const pdfobj::Document& document, std::size_t page,
                             std::size_t annot_index, const FormFieldPatch& patch);

}  // namespace orvan::forms

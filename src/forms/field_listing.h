#pragma once

#include "field_records.h"
#include "pdfobj/document.h"

namespace orvan::forms {

// All fields that can be seen, in the order in which Tab leads through them. Whether the form is
// XFA only PDFium knows: that stays open here. Throws AppError for a document without a catalog.
FormFieldListing list_fields(const pdfobj::Document& document);

// Whether there are scripts that are not just formats and sums.
bool document_has_scripts(const pdfobj::Document& document);

}  // namespace orvan::forms

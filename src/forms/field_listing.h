#pragma once

#include "field_records.h"
#include "pdfobj/document.h"

namespace orvan::forms {

// All fields that can be seen, in the order in which Tab leads through them. Whether the form is
// XFA only PDFium knows: that stays open here. Throws AppError for a document without a catalog.
FormFieldListing list_fields(const pdfobj::Document& document);

// The same after values have changed on some pages: all others are read as they were `before`.
FormFieldListing list_fields(const pdfobj::Document& before, const pdfobj::Document& objects,
                             const AffectedPages& changed);

// Whether there are scripts that are not just formats and sums.
bool document_has_scripts(const pdfobj::Document& document);

}  // namespace orvan::forms

#pragma once

#include "pdfobj/document.h"

namespace orvan::redact {

// Paints what the fields of the form show into the pages, and takes the form away with all values
// and scripts. What can't be drawn goes without a trace.
void flatten_form(const pdfobj::Document& document);

}  // namespace orvan::redact

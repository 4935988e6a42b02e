#pragma once

#include "pdfobj/document.h"

namespace orvan::pdf {

// Whether the document holds a signature: a field whose value names the byte range it covers.
bool has_signatures(const pdfobj::Document& document);

}  // namespace orvan::pdf

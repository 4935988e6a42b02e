#pragma once

#include "object_import.h"

namespace orvan::pdfobj {

// Brings along the state of the layers that imported pages use: without it, layers that were
// switched off would show.
void import_layers(const Document& target, const Document& source, ObjectImport& import);

}  // namespace orvan::pdfobj

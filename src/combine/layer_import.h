#pragma once

#include "object_import.h"

namespace orvan::combine {

// Brings along the state of the layers that imported pages use: without it, layers that were
// switched off would show.
void import_layers(const pdfobj::Document& target, const pdfobj::Document& source,
                   ObjectImport& import);

}  // namespace orvan::combine

#pragma once

#include "removed_content.h"

namespace orvan::redact {

// Cuts what hidden layers hold out of all that draws it, and takes the layers out of the document.
// Throws AppError when the document could show a hidden layer in a way that is not followed here;
// some of it may be gone by then.
void remove_hidden_layers(const pdfobj::Document& document, RemovedContent& removed,
                          pdfobj::FontTable& fonts);

}  // namespace orvan::redact

#pragma once

#include "pdfobj/structure/object_set.h"

namespace orvan::redact {

// Cuts what hidden layers hold out of all that draws it, and takes the layers out of the document.
// Answers the images and forms that were drawn in them. Throws AppError when the document could
// show a hidden layer in a way that is not followed here; some of it may be gone by then.
pdfobj::ObjectSet remove_hidden_layers(const pdfobj::Document& document);

}  // namespace orvan::redact

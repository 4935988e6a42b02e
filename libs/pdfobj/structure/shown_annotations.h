#pragma once

#include "../document.h"

namespace orvan::pdfobj {

// Annotations can be for the screen or for paper alone. From now on what people have written is on
// paper when it is on the screen, and only then. False when it was so before.
bool settle_annotations(const Document& document);

}  // namespace orvan::pdfobj

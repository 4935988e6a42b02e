#pragma once

#include "../document.h"

namespace orvan::pdfobj {

// Annotations can be for the screen or for paper alone, and viewers differ in which of two lies on
// top. From now on what people have written is on paper when it is on the screen, and only then,
// and lies as the window shows it. False when it was so before.
bool settle_annotations(const Document& document);

}  // namespace orvan::pdfobj

#pragma once

#include "../document.h"

namespace orvan::pdfobj {

// Annotations can be for the screen or for paper alone, and viewers differ in which of two lies on
// top. From now on what people have written is on paper when it is on the screen, and only then,
// and lies as the window shows it. False when it was so before.
bool settle_annotations(const Document& document);

// Some viewers draw comments by what they mark or enclose, whatever their looks are. From now on
// all go by these. False when they did so before.
bool settle_comments(const Document& document);

// Whether a comment lies over a field for some, and below it in the window.
bool hides_fields(const Document& document);

}  // namespace orvan::pdfobj

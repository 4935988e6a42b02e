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

// For one that nobody can write anew, as others have signed it: from now on the window shows the
// annotations as those viewers do. False when that is as before.
bool show_as_others(const Document& document);

}  // namespace orvan::pdfobj

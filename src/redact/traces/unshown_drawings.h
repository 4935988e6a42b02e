#pragma once

#include "pdfobj/structure/object_set.h"

namespace orvan::redact {

// By all pages of the document; those that a page writes into its list itself have no number.
pdfobj::ObjectSet listed_annotations(const pdfobj::Document& document);

// Some programs take pages and comments off their lists, but leave them in the file, where a
// bookmark or the structure still leads to them; others keep hidden pages to copy, and drawings
// that show while somebody points at a comment or presses a button. What these draw could be what
// was blacked out, and no mark can be put there.
void remove_unshown_drawings(const pdfobj::Document& document);

}  // namespace orvan::redact

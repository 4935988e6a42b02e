#pragma once

#include "base/bytes.h"
#include "pdfobj/document.h"

namespace orvan::forms {

// Gives looks to all fields of a document that leaves drawing them to viewers (/NeedAppearances):
// for pages that go into another document, where the same wish would make viewers redraw the fields
// of all others as well, and for what is printed or signed as it looks. False where there is
// nothing to do.
bool draw_fields(const pdfobj::Document& document);

// The same bytes where there is nothing to do.
SharedBytes with_drawn_fields(const SharedBytes& file);

}  // namespace orvan::forms

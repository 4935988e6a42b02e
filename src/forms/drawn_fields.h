#pragma once

#include "base/bytes.h"

namespace orvan::forms {

// The document with looks for all its fields, where it leaves drawing them to viewers
// (/NeedAppearances): for pages that go into another document, where the same wish would make
// viewers redraw the fields of all others as well, and for what is printed or signed as it looks.
// The same bytes where there is nothing to do.
SharedBytes with_drawn_fields(const SharedBytes& file);

}  // namespace orvan::forms

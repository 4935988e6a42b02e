#pragma once

#include "base/bytes.h"

namespace orvan::forms {

// The document with looks for all its fields, where it leaves drawing them to viewers
// (/NeedAppearances). For pages that go into another document: the same wish there would make
// viewers redraw the fields of all others as well. The same bytes where there is nothing to do.
SharedBytes with_drawn_fields(const SharedBytes& file);

}  // namespace orvan::forms

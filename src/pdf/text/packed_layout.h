#pragma once

#include "base/bytes.h"
#include "page_text_layout.h"

namespace orvan::pdf {

// A page's text in little room: to hand it to another process, and to keep thousands of pages at
// hand for searching.
Bytes pack_layout(PageTextLayout layout);

// Throws std::runtime_error when the bytes are none.
PageTextLayout unpack_layout(ByteView packed);

}  // namespace orvan::pdf

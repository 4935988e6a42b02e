#pragma once

#include "bytes.h"

namespace orvan {

// The data in zlib's form, as FlateDecode streams hold it. Level 12 is the smallest result, 6 a
// fast one that is hardly larger.
Bytes deflate(ByteView data, int level = 6);

}  // namespace orvan

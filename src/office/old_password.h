#pragma once

#include "base/bytes.h"

namespace orvan::office {

// Whether a document of the older kinds (.doc, .xls, .ppt) is stored with a password. False for
// what is none of them.
bool is_locked_old_document(ByteView file);

}  // namespace orvan::office

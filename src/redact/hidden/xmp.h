#pragma once

#include <string>
#include <utility>
#include <vector>

#include "base/bytes.h"

namespace orvan::redact {

// What a packet of metadata says about the document: label and value, in its order. Damage ends the
// reading; what was read before counts.
std::vector<std::pair<std::string, std::string>> read_xmp(ByteView packet);

}  // namespace orvan::redact

#pragma once

#include <optional>
#include <string>

#include "base/bytes.h"

namespace orvan::pdf {

// A copy of a damaged file with its cross-reference table, trailer and page tree put right, in the
// clear. Null when too little of it is left.
SharedBytes repaired_copy(const SharedBytes& file, const std::optional<std::string>& password);

}  // namespace orvan::pdf

#pragma once

#include <cstdint>
#include <functional>
#include <vector>

#include "base/bytes.h"

namespace orvan::pdf {

// For a request on the engine thread that has to read many pages itself: copies of the process do
// it side by side. `read` is called for every index below `count` and sees everything as it is now;
// only its answers come back, in order. A few pages are read right here, unless they are drawn:
// that can take for ever. Throws AppError, with `failure` when a copy crashes or finds no end.
enum class PageWorkKind : std::uint8_t { Reading, Drawing };
std::vector<Bytes> read_apart(std::size_t count, const char* failure,
                              const std::function<Bytes(std::size_t index)>& read,
                              PageWorkKind kind = PageWorkKind::Reading);

}  // namespace orvan::pdf

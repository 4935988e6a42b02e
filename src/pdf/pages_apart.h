#pragma once

#include <cstdint>
#include <functional>
#include <vector>

#include "base/bytes.h"

namespace orvan::pdf {

// For a change that a copy of the process makes (see Engine::change_apart) and that has to read
// many pages: further copies do it side by side. `read` is called for every index below `count` and
// sees everything as it is now; only its answers come back, in order. Throws AppError, with
// `failure` when a copy crashes or finds no end.
std::vector<Bytes> read_apart(std::size_t count, const char* failure,
                              const std::function<Bytes(std::size_t index)>& read);

}  // namespace orvan::pdf

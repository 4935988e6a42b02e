#pragma once

#include "bytes.h"

namespace orvan {

// Reserves room for a file's bytes that are about to be put in. Where the file is large, in large
// pages of memory: the system would otherwise have to step in for every four kilobytes, which takes
// longer than the copying.
void reserve_for_file(Bytes& bytes, std::size_t size);

}  // namespace orvan

#pragma once

namespace orvan {

// From now on, memory that C++ code gives back is wiped, in the whole program and the libraries
// that it loads. For when a password comes in: it passes through many hands, and QPDF alone makes
// dozens of copies to derive a key. It takes some time, so nobody pays for it who needs none.
void wipe_freed_memory();

}  // namespace orvan

#pragma once

#include <memory>

#include "scanners.h"

namespace orvan::scan {

// The scanners that SANE knows. Its drivers block, hang and crash, so they run in programs of their
// own: one for each look around, and one for each open scanner.
std::unique_ptr<Scanners> make_sane_scanners();

}  // namespace orvan::scan

#pragma once

#include "scanners.h"

namespace orvan::scan {

// What happens to scanners, on standard error while ORVANPDF_SCANNER_DEBUG is set: a fault that
// comes from somebody's own scanner can be seen nowhere else.
void write_debug_line(const DeviceReport& report);
void write_debug_line(const PageSettings& started);

}  // namespace orvan::scan

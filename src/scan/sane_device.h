#pragma once

#include <memory>
#include <string>

#include "scanners.h"

namespace orvan::scan {

std::string scanner_program();  // lies beside this one

// A scanner that a process of its own holds. Throws AppError when that cannot be started.
std::unique_ptr<Device> open_sane_device(const std::string& id, Scanners::ReportDevice report);

}  // namespace orvan::scan

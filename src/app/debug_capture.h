#pragma once

#include "commands/dispatcher.h"

namespace orvan::app {

// With ORVANPDF_DEBUG_WEBCAPTURE set to an address, captures that page as the command would and
// tells the outcome on standard error.
void start_debug_capture(commands::Dispatcher& dispatcher);

}  // namespace orvan::app

/*
 * Declares the scanner commands: starting and stopping the search for devices, opening one,
 * choosing its unit, scanning, cancelling and closing, and a separate command for Windows
 * scanning.
 */
#pragma once

#include "command.h"

namespace orvan::commands {

Answer scanner_start_browser(AppState&, const Arguments&);
Answer scanner_stop_browser(AppState&, const Arguments&);
Answer scanner_open(AppState&, const Arguments&);
Answer scanner_select_unit(AppState&, const Arguments&);
Answer scanner_scan(AppState&, const Arguments&);
Answer scanner_cancel(AppState&, const Arguments&);
Answer scanner_close(AppState&, const Arguments&);
Answer scanner_scan_windows(AppState&, const Arguments&);

}  // namespace orvan::commands

#pragma once

namespace screencapture {

// Shows the screen as it is now, lets the user drag an area of it or click a window, and writes
// that. Also true when he gave up with Escape or a right click. X11 only.
bool capture(bool picks_window, const char* output);

}  // namespace screencapture

#pragma once

#include <gdk/gdk.h>

#include <vector>

namespace screencapture {

// Where the windows on the screen stand, frames included, the topmost first. X11 only.
std::vector<GdkRectangle> visible_windows();

}  // namespace screencapture

#pragma once

namespace orvan::desktop {

// Makes the program's windows, and the pages in them, follow the desktop's choice of light or
// dark, also when it changes. Without an answer from the desktop they stay as its theme says.
void follow_desktop_colour_scheme();

}  // namespace orvan::desktop

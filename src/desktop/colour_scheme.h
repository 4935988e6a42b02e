#pragma once

namespace orvan::desktop {

// Makes the program's windows, and the pages in them, follow the desktop's choice of light or dark
// and of high contrast, also when it changes. Where the desktop has no wish, its theme decides.
void follow_desktop_colour_scheme();

// Themes have many names; what they paint windows with tells.
bool is_theme_dark();

}  // namespace orvan::desktop

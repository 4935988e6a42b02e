#pragma once

#include <string>

typedef struct _GtkWindow GtkWindow;

namespace orvan::desktop {

// Has a screen reader speak a message of the window; does nothing where none is in use.
void say(GtkWindow* window, const std::string& message);

}  // namespace orvan::desktop

#pragma once

#include <string>

typedef struct _GtkWindow GtkWindow;

namespace orvan::desktop {

// Whether anybody has the desktop tell what its windows hold, as screen readers do.
bool is_heard();

// Has a screen reader speak a message of the window; does nothing where none is in use.
void say(GtkWindow* window, const std::string& message);

}  // namespace orvan::desktop

#pragma once

#include <filesystem>

typedef struct _GtkWindow GtkWindow;

namespace orvan::desktop {

// Lets the window start with the size that it had at the end of the last run, and maximised if it
// was so. Both are written when the window goes.
void remember_size(GtkWindow* window, const std::filesystem::path& file);

}  // namespace orvan::desktop

#pragma once

#include <gtk/gtk.h>

namespace orvan::desktop {

// The tooltip of what was clicked does not come over what the click has opened, but only when the
// pointer comes again.
void end_tooltips_with_clicks(GtkWidget* view);

}  // namespace orvan::desktop

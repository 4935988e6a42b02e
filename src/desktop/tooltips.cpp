#include "tooltips.h"

namespace orvan::desktop {

namespace {

constexpr const char* was_clicked = "orvanpdf-was-clicked";

gboolean on_press(GtkWidget* view, GdkEvent*, gpointer) {
    g_object_set_data(G_OBJECT(view), was_clicked, view);
    return FALSE;
}

// The page tells what the pointer is over after a while, which may be after the click. It has no
// tooltip once the pointer has gone.
void on_tooltip_changed(GtkWidget* view, GParamSpec*, gpointer) {
    if (!gtk_widget_get_has_tooltip(view)) g_object_set_data(G_OBJECT(view), was_clicked, nullptr);
}

gboolean on_tooltip_wanted(GtkWidget* view, gint, gint, gboolean, GtkTooltip*, gpointer) {
    if (g_object_get_data(G_OBJECT(view), was_clicked) != nullptr)
        g_signal_stop_emission_by_name(view, "query-tooltip");
    return FALSE;
}

}  // namespace

void end_tooltips_with_clicks(GtkWidget* view) {
    g_signal_connect(view, "button-press-event", G_CALLBACK(on_press), nullptr);
    g_signal_connect(view, "notify::has-tooltip", G_CALLBACK(on_tooltip_changed), nullptr);
    g_signal_connect(view, "query-tooltip", G_CALLBACK(on_tooltip_wanted), nullptr);
}

}  // namespace orvan::desktop

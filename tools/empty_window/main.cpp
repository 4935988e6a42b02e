// The web view in a window with nothing but a colour: what the benchmark compares the program's
// start with. With any argument it does without imitated graphics, as the program does.

#include <webkit2/webkit2.h>

#include "desktop/graphics.h"

int main(int argument_count, char**) {
    if (argument_count > 1) orvan::desktop::skip_imitated_graphics();
    gtk_init(nullptr, nullptr);
    GtkWidget* view = webkit_web_view_new();
    webkit_web_view_load_html(WEBKIT_WEB_VIEW(view), "<body style='background: teal'>", nullptr);
    GtkWidget* window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    gtk_window_set_default_size(GTK_WINDOW(window), 1280, 840);
    gtk_container_add(GTK_CONTAINER(window), view);
    gtk_widget_show_all(window);
    gtk_main();
}

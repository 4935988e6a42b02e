/*
 * Restores a window's size from a key file and keeps a record of it until the window is destroyed.
 * Two signal handlers share one WindowSize on the heap: size allocations update it, and the
 * destroy handler writes it out. The closure of the destroy handler owns the record and deletes
 * it.
 */
#include "window_size.h"

#include <gtk/gtk.h>

#include <algorithm>
#include <memory>

namespace orvan::desktop {

namespace {

constexpr const char* group = "window";

struct KeyFileRelease {
    void operator()(GKeyFile* file) const { g_key_file_unref(file); }
};
using KeyFile = std::unique_ptr<GKeyFile, KeyFileRelease>;

struct WindowSize {
    std::filesystem::path file;
    int width;
    int height;
    bool is_maximized;

    // What the window measures while it fills the screen is not the size to go back to.
    static void on_size_allocate(GtkWindow* window, GdkRectangle*, WindowSize* size) {
        GdkWindow* surface = gtk_widget_get_window(GTK_WIDGET(window));
        // Before it is realised, the window has no GdkWindow and so no state to ask for.
        if (surface == nullptr) return;
        const GdkWindowState state = gdk_window_get_state(surface);
        if ((state & GDK_WINDOW_STATE_FULLSCREEN) != 0) return;
        // A window 1000 wide that is maximised to 1920 keeps the 1000 here with the flag set, so
        // the next run still has a size to go back to.
        size->is_maximized = (state & GDK_WINDOW_STATE_MAXIMIZED) != 0;
        if (!size->is_maximized) gtk_window_get_size(window, &size->width, &size->height);
    }

    // A size that cannot be written is no reason to keep anybody from leaving.
    static void on_destroy(GtkWindow*, WindowSize* size) {
        const KeyFile values(g_key_file_new());
        g_key_file_set_integer(values.get(), group, "width", size->width);
        g_key_file_set_integer(values.get(), group, "height", size->height);
        g_key_file_set_boolean(values.get(), group, "maximized", size->is_maximized);
        g_key_file_save_to_file(values.get(), size->file.c_str(), nullptr);
    }
};

// The screen may be a smaller one than last time.
void fit_to_screen(WindowSize& size) {
    GdkDisplay* display = gdk_display_get_default();
    GdkMonitor* monitor = gdk_display_get_primary_monitor(display);
    if (monitor == nullptr) monitor = gdk_display_get_monitor(display, 0);
    if (monitor == nullptr) return;
    GdkRectangle area;
    gdk_monitor_get_workarea(monitor, &area);
    // This only shrinks: 1600 on a work area 1366 wide becomes 1366, while 1000 stays.
    size.width = std::min(size.width, area.width);
    size.height = std::min(size.height, area.height);
}

}  // namespace

void remember_size(GtkWindow* window, const std::filesystem::path& file) {
    auto* size = new WindowSize{.file = file, .width = 0, .height = 0, .is_maximized = false};
    // The default size that the window has by now counts when the file gives none, so the caller
    // has to set it before this call.
    gtk_window_get_default_size(window, &size->width, &size->height);
    const KeyFile values(g_key_file_new());
    if (g_key_file_load_from_file(values.get(), file.c_str(), G_KEY_FILE_NONE, nullptr)) {
        const int width = g_key_file_get_integer(values.get(), group, "width", nullptr);
        const int height = g_key_file_get_integer(values.get(), group, "height", nullptr);
        // A missing or unreadable number is read as 0, and then neither of the two is taken.
        if (width > 0 && height > 0) {
            size->width = width;
            size->height = height;
        }
        size->is_maximized = g_key_file_get_boolean(values.get(), group, "maximized", nullptr);
    }
    fit_to_screen(*size);
    gtk_window_set_default_size(window, size->width, size->height);
    if (size->is_maximized) gtk_window_maximize(window);

    g_signal_connect(window, "size-allocate", G_CALLBACK(WindowSize::on_size_allocate), size);
    g_signal_connect_data(
        window, "destroy", G_CALLBACK(WindowSize::on_destroy), size,
        [](gpointer data, GClosure*) { delete static_cast<WindowSize*>(data); },
        static_cast<GConnectFlags>(0));
}

}  // namespace orvan::desktop

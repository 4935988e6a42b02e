/*
 * Reports files dragged from other programs onto a view and hands over the paths of those that are
 * dropped. Motion and leaving go through FileDrop::drag to the listener; a drop first asks the
 * source for its data, and only the arrival of that data in on_data leads to FileDrop::drop. Drags
 * without a list of files, or begun in a widget of this program, are left to the view's own
 * handlers.
 */
#include "file_drop.h"

#include <gtk/gtk.h>

#include <utility>

#include "object.h"

namespace orvan::desktop {

namespace {

GdkAtom file_list() {
    return gdk_atom_intern_static_string("text/uri-list");
}

bool carries_foreign_files(GdkDragContext* drag) {
    if (gtk_drag_get_source_widget(drag) != nullptr) return false;
    return g_list_find(gdk_drag_context_list_targets(drag), file_list()) != nullptr;
}

// Addresses that give no local path are left out, so the result may be shorter than what was
// dragged, or empty.
std::vector<std::string> local_paths(GtkSelectionData* selection) {
    std::vector<std::string> paths;
    char** addresses = gtk_selection_data_get_uris(selection);
    for (char** address = addresses; address != nullptr && *address != nullptr; ++address) {
        const std::string path = take_text(g_filename_from_uri(*address, nullptr, nullptr));
        if (!path.empty()) paths.push_back(path);
    }
    g_strfreev(addresses);
    return paths;
}

// A pointer at x 200 over a view 800 wide gives 0.25. Without the cast the division of whole
// numbers would give 0.
DropPoint place_in(GtkWidget* view, int x, int y) {
    return {static_cast<double>(x) / gtk_widget_get_allocated_width(view),
            static_cast<double>(y) / gtk_widget_get_allocated_height(view)};
}

gboolean on_motion(GtkWidget* view, GdkDragContext* drag, int x, int y, guint time,
                   FileDrop* drop) {
    if (!carries_foreign_files(drag)) return FALSE;
    drop->drag(place_in(view, x, y));
    gdk_drag_status(drag, GDK_ACTION_COPY, time);
    return TRUE;
}

// Also comes right before a drop.
void on_leave(GtkWidget*, GdkDragContext*, guint, FileDrop* drop) {
    drop->drag(std::nullopt);
}

gboolean on_drop(GtkWidget* view, GdkDragContext* drag, int, int, guint time, gpointer) {
    if (!carries_foreign_files(drag)) return FALSE;
    gtk_drag_get_data(view, drag, file_list(), time);
    return TRUE;
}

void on_data(GtkWidget* view, GdkDragContext* drag, int x, int y, GtkSelectionData* selection,
             guint, guint time, FileDrop* drop) {
    if (!carries_foreign_files(drag)) return;
    // This signal has no return value that could end it, so the view's handler is kept off by
    // name.
    g_signal_stop_emission_by_name(view, "drag-data-received");
    const std::vector<std::string> paths = local_paths(selection);
    gtk_drag_finish(drag, !paths.empty(), FALSE, time);
    if (!paths.empty()) drop->drop(paths, place_in(view, x, y));
}

}  // namespace

FileDrop::FileDrop(GtkWidget* view, Listener listener) : listener_(std::move(listener)) {
    // The view listens with "after" handlers, so these come first.
    g_signal_connect(view, "drag-motion", G_CALLBACK(on_motion), this);
    g_signal_connect(view, "drag-leave", G_CALLBACK(on_leave), this);
    g_signal_connect(view, "drag-drop", G_CALLBACK(on_drop), nullptr);
    g_signal_connect(view, "drag-data-received", G_CALLBACK(on_data), this);
}

// The new place is stored and compared with the former one in one step, so a pointer at rest is
// not reported twice.
void FileDrop::drag(const std::optional<DropPoint>& at) {
    if (std::exchange(at_, at) != at) listener_.dragged(at);
}

}  // namespace orvan::desktop

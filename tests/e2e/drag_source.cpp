// Stands for a file manager: a small window in the corner of the screen, from which the files named
// as arguments can be dragged. Says for each drag how it ended.

#include <gtk/gtk.h>

#include <cstdio>
#include <vector>

namespace {

void on_data_get(GtkWidget*, GdkDragContext*, GtkSelectionData* data, guint, guint, char** files) {
    std::vector<char*> addresses;
    for (; *files != nullptr; ++files)
        addresses.push_back(g_filename_to_uri(*files, nullptr, nullptr));
    addresses.push_back(nullptr);
    gtk_selection_data_set_uris(data, addresses.data());
    for (char* address : addresses)
        g_free(address);
}

gboolean on_drag_failed(GtkWidget*, GdkDragContext*, GtkDragResult, bool* has_failed) {
    *has_failed = true;
    return TRUE;
}

void on_drag_end(GtkWidget*, GdkDragContext*, bool* has_failed) {
    std::puts(*has_failed ? "failed" : "dropped");
    std::fflush(stdout);
    *has_failed = false;
}

}  // namespace

int main(int argument_count, char** arguments) {
    gtk_init(&argument_count, &arguments);
    GtkWidget* window = gtk_window_new(GTK_WINDOW_POPUP);
    GtkWidget* area = gtk_event_box_new();
    gtk_widget_set_size_request(area, 20, 20);
    gtk_container_add(GTK_CONTAINER(window), area);
    gtk_drag_source_set(area, GDK_BUTTON1_MASK, nullptr, 0, GDK_ACTION_COPY);
    gtk_drag_source_add_uri_targets(area);
    g_signal_connect(area, "drag-data-get", G_CALLBACK(on_data_get), arguments + 1);
    bool has_failed = false;
    g_signal_connect(area, "drag-failed", G_CALLBACK(on_drag_failed), &has_failed);
    g_signal_connect(area, "drag-end", G_CALLBACK(on_drag_end), &has_failed);
    gtk_widget_show_all(window);
    gtk_main();
}

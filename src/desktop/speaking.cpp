#include "speaking.h"

#include <gtk/gtk.h>

#include "object.h"

namespace orvan::desktop {

bool is_heard() {
    constexpr int patience_ms = 150;
    const Object<GDBusConnection> bus(g_bus_get_sync(G_BUS_TYPE_SESSION, nullptr, nullptr));
    if (bus == nullptr) return false;
    GVariant* answer = g_dbus_connection_call_sync(
        bus.get(), "org.a11y.Bus", "/org/a11y/bus", "org.freedesktop.DBus.Properties", "Get",
        g_variant_new("(ss)", "org.a11y.Status", "IsEnabled"), G_VARIANT_TYPE("(v)"),
        G_DBUS_CALL_FLAGS_NO_AUTO_START, patience_ms, nullptr, nullptr);
    if (answer == nullptr) return false;
    GVariant* value = nullptr;
    g_variant_get(answer, "(v)", &value);
    const bool is_enabled = g_variant_is_of_type(value, G_VARIANT_TYPE_BOOLEAN) &&
                            g_variant_get_boolean(value) != FALSE;
    g_variant_unref(value);
    g_variant_unref(answer);
    return is_enabled;
}

// Screen readers speak a notification of the toolkit when it comes into view. Of the messages in
// its page, the web view tells them nothing.
void say(GtkWindow* window, const std::string& message) {
    // Stays until the next one: readers ask for its words after they have heard of it.
    static Object<GtkWidget> label;
    label.reset(GTK_WIDGET(g_object_ref_sink(gtk_label_new(message.c_str()))));
    AtkObject* notification = gtk_widget_get_accessible(label.get());
    atk_object_set_role(notification, ATK_ROLE_NOTIFICATION);
    atk_object_set_parent(notification, gtk_widget_get_accessible(GTK_WIDGET(window)));
    atk_object_notify_state_change(notification, ATK_STATE_SHOWING, TRUE);
}

}  // namespace orvan::desktop

#include "speaking.h"

#include <gtk/gtk.h>

#include "object.h"

namespace orvan::desktop {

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

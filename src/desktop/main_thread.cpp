/*
 * Hands a task to GLib's main loop; the idle source owns the task on the heap and deletes it after
 * its single run.
 */
#include "main_thread.h"

#include <glib.h>

namespace orvan::desktop {

void post_to_main_thread(std::function<void()> task) {
    using Task = std::function<void()>;
    const auto run = [](gpointer data) -> gboolean {
        (*static_cast<Task*>(data))();
        return G_SOURCE_REMOVE;
    };
    g_idle_add_full(G_PRIORITY_DEFAULT, run, new Task(std::move(task)),
                    [](gpointer data) { delete static_cast<Task*>(data); });
}

}  // namespace orvan::desktop

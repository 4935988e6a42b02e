#pragma once

#include <functional>

namespace orvan::desktop {

// Runs the task on the thread of the window, soon and in order. From any thread.
void post_to_main_thread(std::function<void()> task);

}  // namespace orvan::desktop

#pragma once

#include <functional>
#include <string>
#include <vector>

typedef struct _GtkWidget GtkWidget;

namespace orvan::platform {

// Takes files that are dragged onto a web view out of its hands: the view would give its page
// their contents but not their paths. Drags that begin in the view itself stay the page's.
class FileDrop {
  public:
    struct Listener {
        std::function<void(bool are_over)> dragged;  // files have come over the view, or left it
        std::function<void(const std::vector<std::string>& paths)> dropped;
    };

    FileDrop(GtkWidget* view, Listener listener);
    FileDrop(const FileDrop&) = delete;
    FileDrop& operator=(const FileDrop&) = delete;

    void drag(bool are_over);
    void drop(const std::vector<std::string>& paths) const { listener_.dropped(paths); }

  private:
    Listener listener_;
    bool are_over_ = false;
};

}  // namespace orvan::platform

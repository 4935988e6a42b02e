#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

typedef struct _GtkWidget GtkWidget;

namespace orvan::desktop {

// As parts of the view's width and height: its page may count in other pixels than the window.
struct DropPoint {
    double x = 0;
    double y = 0;
    bool operator==(const DropPoint&) const = default;
};

// Takes files that are dragged onto a web view out of its hands: the view would give its page
// their contents but not their paths. Drags that begin in the view itself stay the page's.
class FileDrop {
  public:
    struct Listener {
        // Files are held over the view, or have left it.
        std::function<void(const std::optional<DropPoint>& at)> dragged;
        std::function<void(const std::vector<std::string>& paths, DropPoint at)> dropped;
    };

    FileDrop(GtkWidget* view, Listener listener);
    FileDrop(const FileDrop&) = delete;
    FileDrop& operator=(const FileDrop&) = delete;

    void drag(const std::optional<DropPoint>& at);
    void drop(const std::vector<std::string>& paths, DropPoint at) const {
        listener_.dropped(paths, at);
    }

  private:
    Listener listener_;
    std::optional<DropPoint> at_{};
};

}  // namespace orvan::desktop

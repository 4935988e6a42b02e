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
    using Receiver = std::function<void(const std::vector<std::string>& paths)>;

    FileDrop(GtkWidget* view, Receiver receiver);
    FileDrop(const FileDrop&) = delete;
    FileDrop& operator=(const FileDrop&) = delete;

    void receive(const std::vector<std::string>& paths) const { receiver_(paths); }

  private:
    Receiver receiver_;
};

}  // namespace orvan::platform

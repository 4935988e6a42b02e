#pragma once

#include <memory>
#include <string>

#include "commands/dispatcher.h"

namespace orvan::app {

// Opens the file that the program was started with while the window is still loading its page. The
// page then asks for it as for any file, and the answer is there already.
class EarlyOpening {
  public:
    explicit EarlyOpening(commands::Dispatcher& dispatcher) : dispatcher_(dispatcher) {}

    void start(const std::string& path);

    // True for the page's own request to open that file: it gets the kept answer, and only once.
    bool answers(commands::Call& call);

    // The page that would have asked is gone.
    void forget() { opening_.reset(); }

  private:
    struct Opening;

    commands::Dispatcher& dispatcher_;
    std::shared_ptr<Opening> opening_;
    std::string path_;
    std::string asked_as_;  // the opId that the page knows the opening by
};

}  // namespace orvan::app

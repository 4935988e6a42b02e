#pragma once

#include <functional>
#include <nlohmann/json.hpp>
#include <string>

#include "page_bridge.h"
#include "platform/main_window.h"

namespace orvan::app {

// What the page may ask of the window and the desktop, beside the commands. A service that is not
// listed here does not exist for it: the page can neither open files with other programs nor any
// web address but the program's own.
class ShellServices {
  public:
    explicit ShellServices(std::function<void()> exit) : exit_(std::move(exit)) {}

    void run(const platform::MainWindow& window, const std::string& service,
             const nlohmann::json& argument, const SendReply& reply);

  private:
    std::function<void()> exit_;
};

// The product's site, its feedback page, and the page with language data for text recognition.
bool may_open(const std::string& address);

}  // namespace orvan::app

#pragma once

#include <functional>
#include <nlohmann/json_fwd.hpp>
#include <string>
#include <vector>

#include "commands/worker_pool.h"
#include "desktop/main_window.h"
#include "launch.h"
#include "page_bridge.h"
#include "updates.h"

namespace orvan::app {

// What the page may ask of the window and the desktop, beside the commands. A service that is not
// listed here does not exist for it: the page can neither open files with other programs nor any
// web address but the program's own.
class ShellServices {
  public:
    // What the services do with the program itself.
    struct Program {
        std::function<void()> exit;
        std::function<void(std::vector<std::string> files)> restart;
        EmitEvent emit;  // from any thread
    };
    explicit ShellServices(Program program) : program_(std::move(program)) {}

    void run(desktop::MainWindow& window, const std::string& service,
             const nlohmann::json& argument, const SendReply& reply);

  private:
    void check_for_update(const SendReply& reply);
    void install_update(const nlohmann::json& record, const SendReply& reply);
    Updates::OnProgress percent_reporter() const;

    Program program_;
    commands::WorkerPool workers_;
};

// The product's site, its feedback page, and the page with language data for text recognition.
bool may_open(const std::string& address);

}  // namespace orvan::app

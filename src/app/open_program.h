#pragma once

#include <chrono>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "commands/dispatcher.h"
#include "desktop/application.h"
#include "desktop/desktop_platform.h"
#include "desktop/main_window.h"
#include "page_bridge.h"
#include "shell_services.h"

namespace orvan::app {

// The running program: its state, its window, and what ties them together.
class OpenProgram : public desktop::ApplicationListener, public desktop::WindowListener {
  public:
    explicit OpenProgram(bool automation);
    void close_window() {
        window_.reset();
        state_.scanners.stop();  // the pages in its folder are the user's papers
    }

    // The files to start anew with; none when the program just ends.
    const std::optional<std::vector<std::string>>& restart_files() const { return restart_files_; }

  private:
    void launched(const std::vector<std::string>& arguments, const std::string& folder) override;
    void documents_opened(const std::vector<std::string>& paths) override;
    void page_requests(desktop::PageRequest request) override;
    void close_requested() override;
    void files_dragged(const std::optional<desktop::DropPoint>& at) override;
    void files_dropped(const std::vector<std::string>& paths, desktop::DropPoint at) override;
    void page_crashed() override;
    void address_not_opened(const std::string& address) override;

    void open_window();
    void ask(const std::string& question, const std::string& agree,
             const std::function<void()>& then);

    bool automation_;
    std::optional<std::vector<std::string>> restart_files_;
    desktop::DesktopPlatform platform_;
    commands::AppState state_;
    commands::Dispatcher dispatcher_;
    ShellServices services_;
    PageBridge bridge_;
    std::unique_ptr<desktop::MainWindow> window_;
    std::chrono::steady_clock::time_point last_crash_{};
};

}  // namespace orvan::app

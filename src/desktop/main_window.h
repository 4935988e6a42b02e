#pragma once

#include <filesystem>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "file_drop.h"
#include "page_request.h"

typedef struct _GtkWindow GtkWindow;

namespace orvan::desktop {

// What happens in the window, on its thread.
class WindowListener {
  public:
    virtual ~WindowListener() = default;
    virtual void page_requests(PageRequest request) = 0;
    virtual void close_requested() = 0;
    // Over the window, or away again.
    virtual void files_dragged(const std::optional<DropPoint>& at) = 0;
    virtual void files_dropped(const std::vector<std::string>& paths, DropPoint at) = 0;
    virtual void page_crashed() = 0;
    // The user has followed a link, and the system has no program that opens it.
    virtual void address_not_opened(const std::string& address) = 0;
};

struct WindowSetup {
    std::string title;   // until the page names itself
    std::string scheme;  // of the page's addresses: "orvan"
    std::string page;    // "orvan://app/index.html"
    std::string script;  // runs in the page before its own scripts
    std::string content_rules;
    ByteView icon;             // PNG
    std::string light_ground;  // such as "#ffffff": until the page has drawn itself
    std::string dark_ground;
    std::filesystem::path data_folder;  // for the page's web storage
    int width = 0;                      // when it is opened for the first time
    int height = 0;
    int minimum_width = 0;
    int minimum_height = 0;
    bool automation = false;  // a test's driver may control the page
};

// The program's one window, filled by a web view. The view shows pages of the own scheme only:
// addresses of the web open in the system's browser when the user follows a link, and nothing
// else leaves the page.
class MainWindow {
  public:
    MainWindow(const WindowSetup& setup, WindowListener& listener);
    ~MainWindow();
    MainWindow(const MainWindow&) = delete;
    MainWindow& operator=(const MainWindow&) = delete;

    void run_script(const std::string& script);
    void load_page();            // also anew, when it has crashed
    void end_page();             // as if it had crashed
    bool is_responsive() const;  // false: the page has been busy for seconds
    void present();              // to the front, with the keyboard
    void minimise();
    void toggle_fullscreen();
    GtkWindow* handle() const;

  private:
    struct Parts;
    std::unique_ptr<Parts> parts_;
};

}  // namespace orvan::desktop

#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "commands/dispatcher.h"
#include "desktop/page_request.h"
#include "early_opening.h"
#include "kept_bytes.h"

namespace orvan::app {

using SendReply = std::function<void(commands::Reply)>;

// What a page has laid down for the page that will follow it if it crashes.
struct PageSession {
    std::string text = "null";                // the page's own JSON
    std::vector<std::uint64_t> kept_bytes{};  // named in it
    std::vector<std::string> documents{};     // open and named in it
};

// The other side of bridge.js: answers the page's requests for its own files, for pictures of
// pages, for commands and for the shell's services, and sends it events. Main thread only, except
// where stated.
class PageBridge {
  public:
    using RunScript = std::function<void(const std::string& script)>;  // called from any thread
    using Services =
        std::function<void(const std::string& service, const nlohmann::json& argument, SendReply)>;

    PageBridge(commands::Dispatcher& dispatcher, Services services, RunScript run_script);

    // To be run in the page before its own scripts.
    std::string page_script() const;

    void answer(desktop::PageRequest request);

    // Opens a file that the page will ask for as soon as it is up.
    void open_early(const std::string& path) { early_opening_.start(path); }

    // Events that come before the page listens wait for it.
    void emit(std::string_view event, const std::string& payload);
    bool page_is_up() const { return page_is_up_; }
    bool has_session() const { return !session_.documents.empty(); }

    // To be called when the page has crashed: answers what the next one will take up.
    const PageSession& page_restarts();

  private:
    struct Service {
        std::string_view path;
        void (PageBridge::*answer)(const std::string& name, nlohmann::json argument,
                                   const SendReply&);
    };
    static const Service* find_service(std::string_view path);

    // `name` is what follows the service's path.
    void run_command(const std::string& name, nlohmann::json argument, const SendReply&);
    void run_shell_service(const std::string& name, nlohmann::json argument, const SendReply&);
    void keep_bytes(const std::string& name, nlohmann::json argument, const SendReply&);
    void read_bytes(const std::string& name, nlohmann::json argument, const SendReply&);
    void release_bytes(const std::string& name, nlohmann::json argument, const SendReply&);
    void keep_session(const std::string& name, nlohmann::json argument, const SendReply&);
    void former_session(const std::string& name, nlohmann::json argument, const SendReply&);
    void draw_page(const desktop::PageRequest& request);
    commands::Call make_call(std::string command, nlohmann::json arguments, SendReply reply);
    nlohmann::json parse_body(const desktop::PageRequest& request);
    void reply(const desktop::PageRequest& request, commands::Reply reply);

    commands::Dispatcher& dispatcher_;
    Services services_;
    RunScript run_script_;
    EarlyOpening early_opening_;
    std::string key_;
    KeptBytes kept_;  // any thread
    PageSession session_;
    bool page_is_up_ = false;
    std::vector<std::string> waiting_events_;
};

}  // namespace orvan::app

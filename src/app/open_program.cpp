/*
 * Connects the events of the application and the window with the command dispatcher and the page.
 * The first launch queues its files, starts opening the first document and makes the window; a
 * later one sends events to the page and brings the window forward. What the user does to the
 * window reaches the page through the bridge, which holds events back until the page is up. After
 * a crash of the page, the documents it has named stay open for the next one.
 */
#include "open_program.h"

#include <algorithm>
#include <cstdlib>
#include <iostream>
#include <utility>

#include "base/json_writer.h"
#include "base/unicode.h"
#include "commands/documents.h"
#include "desktop/colour_scheme.h"
#include "desktop/dialogs.h"
#include "desktop/language.h"
#include "desktop/main_thread.h"
#include "identity.h"
#include "launch.h"

extern "C" {
// Each pair of symbols bounds data that is linked into the program: the bytes run from begin up to
// end, which is not part of them.
extern const std::uint8_t orvan_icon_begin[];
extern const std::uint8_t orvan_icon_end[];
extern const std::uint8_t orvan_desktop_entry_begin[];
extern const std::uint8_t orvan_desktop_entry_end[];
}

namespace orvan::app {

namespace {

// A command answers the clipboard's picture as a data address; nothing else may come from one.
constexpr const char* content_rules =
    "default-src 'none'; script-src 'self'; style-src 'self'; img-src 'self' data:; "
    "font-src 'self'; connect-src 'self'; base-uri 'none'; form-action 'none'; "
    "frame-ancestors 'none'";

// Turns the answer into the text of one line: a rejection keeps its message, null means canceled,
// and a JSON string is the path of the result.
std::string capture_outcome(const commands::Reply& reply) {
    if (const auto* rejection = std::get_if<commands::Rejection>(&reply)) {
        return "ERROR: " + rejection->text;
    }
    const auto path = nlohmann::json::parse(std::get<JsonText>(reply).text);
    return path.is_null() ? "canceled" : "OK -> " + path.get<std::string>();
}

// With ORVANPDF_DEBUG_WEBCAPTURE set to an address, captures that page as the command would and
// tells the outcome on standard error.
void start_debug_capture(commands::Dispatcher& dispatcher) {
    const char* address = std::getenv("ORVANPDF_DEBUG_WEBCAPTURE");
    // An unset variable means no capture. Text that is not UTF-8 cannot stand in the JSON
    // arguments.
    if (address == nullptr || !is_utf8(address)) return;
    dispatcher.dispatch({.command = "capture_web_page",
                         .arguments = {{"url", address}},
                         .message = nullptr,
                         .reply = [](const commands::Reply& reply) {
                             std::cerr << "[webcapture-debug] " + capture_outcome(reply) + "\n";
                         }});
}

}  // namespace

// Members are made in the order of their declaration, which the list follows: the state needs the
// platform, the dispatcher needs the state, and the bridge needs the dispatcher. The lambdas hold
// this and look up bridge_ and window_ when they run, so none may run before the bridge is made
// and open_window() has set the window.
OpenProgram::OpenProgram(bool automation)
    : automation_(automation),
      platform_(std::string(program_identifier),
                {as_text({orvan_desktop_entry_begin, orvan_desktop_entry_end}),
                 {orvan_icon_begin, orvan_icon_end}}),
      state_(platform_),
      dispatcher_(state_),
      services_({
          .exit = desktop::Application::quit,
          .restart =
              [this](std::vector<std::string> files) {
                  // Stored before the program quits. An empty list still counts as a restart, as
                  // restart_files() is without a value only when none was asked for.
                  restart_files_ = std::move(files);
                  desktop::Application::quit();
              },
          .emit =
              [this](std::string_view event, const std::string& payload) {
                  // The event's name is a view whose text may be gone when the main thread gets to
                  // it, so the posted function carries copies.
                  desktop::post_to_main_thread(
                      [this, name = std::string(event), payload] { bridge_.emit(name, payload); });
              },
      }),
      bridge_(
          dispatcher_,
          [this](const std::string& service, const nlohmann::json& argument,
                 const SendReply& reply) { services_.run(*window_, service, argument, reply); },
          [this](const std::string& script) {
              // The script is copied for the same reason; window_ is read when the posted function
              // runs.
              desktop::post_to_main_thread([this, script] { window_->run_script(script); });
          }) {}

void OpenProgram::launched(const std::vector<std::string>& arguments, const std::string& folder) {
    // Resolved before anything else, so that the queue, the early opening and the events all carry
    // the same form of a path. The early opening recognises the page's request by comparing that
    // text.
    const LaunchFiles files = read_launch_files(arguments).resolved_in(folder);
    // Without a window this is the first launch. The files are queued and the first one is being
    // opened before the window starts to load its page, so that the page finds both when it asks.
    if (window_ == nullptr) {
        queue_launch_files(state_, files);
        if (!files.documents.empty()) bridge_.open_early(files.documents.front());
        open_window();
        start_debug_capture(dispatcher_);
        return;
    }
    // If the page is still loading, the bridge keeps these events until the first command comes.
    emit_launch_files([this](auto event, const auto& payload) { bridge_.emit(event, payload); },
                      files);
    window_->present();
}

void OpenProgram::documents_opened(const std::vector<std::string>& paths) {
    state_.pending_open.with([&](std::vector<std::string>& pending) {
        pending.insert(pending.end(), paths.begin(), paths.end());
    });
    // The page of the new window will find the paths in the list that was just filled.
    if (window_ == nullptr) return open_window();
    // A page that is not up yet will ask for the pending files.
    if (bridge_.page_is_up()) bridge_.emit("open-file", path_list(paths));
    window_->present();
}

void OpenProgram::open_window() {
    desktop::follow_desktop_colour_scheme();
    // The page script carries the bridge's key. That key does not change while the program runs,
    // so it also fits a page that is loaded again after a crash.
    window_ = std::make_unique<desktop::MainWindow>(
        desktop::WindowSetup{
            .title = std::string(program_name),
            .scheme = "orvan",
            .page = "orvan://app/index.html",
            .script = bridge_.page_script(),
            .content_rules = content_rules,
            .icon = ByteView(orvan_icon_begin, orvan_icon_end),
            .light_ground = "#f4f5f8",
            .dark_ground = "#212328",
            .data_folder = desktop::app_data_folder(std::string(program_identifier)),
            .width = 1280,
            .height = 840,
            .minimum_width = 900,
            .minimum_height = 600,
            .automation = automation_,
        },
        *this);
}

void OpenProgram::page_requests(desktop::PageRequest request) {
    // The bridge takes the request over and responds to it, at once or when a command has
    // answered.
    bridge_.answer(std::move(request));
}

// The page decides: it may hold unsaved work, and ends the program when that is settled.
void OpenProgram::close_requested() {
    using desktop::in_language;
    // A page that is up and responsive gets the event and decides. If it is up but hangs, the user
    // may end it. If it is not up, the program quits at once or asks first, depending on whether a
    // session is kept.
    if (bridge_.page_is_up() && window_->is_responsive()) {
        return bridge_.emit("close-requested", "null");
    }
    if (bridge_.page_is_up()) {
        return ask(in_language("The window does not respond. Start it anew? Your documents stay as "
                               "they are, with all changes.",
                               "Prozor ne reaguje. Pokrenuti ga ponovo? Dokumenti ostaju kakvi "
                               "jesu, sa svim izmenama."),
                   in_language("Start anew", "Pokreni ponovo"), [this] { window_->end_page(); });
    }
    // A kept session can stand for changes that are not saved, so the program does not quit
    // without a question then.
    if (!bridge_.has_session()) return desktop::Application::quit();
    ask(in_language("The window is still starting. Close it all the same? Changes that are not "
                    "saved will be lost.",
                    "Prozor se još pokreće. Ipak ga zatvoriti? Izmene koje nisu sačuvane biće "
                    "izgubljene."),
        in_language("Close", "Zatvori"), desktop::Application::quit);
}

void OpenProgram::ask(const std::string& question, const std::string& agree,
                      const std::function<void()>& then) {
    // The callback holds its own copy of the function to run, because the answer may come after
    // ask() has returned. Refusing changes nothing.
    desktop::show_message(*window_,
                          {.title = std::string(program_name),
                           .text = question,
                           .agree = agree,
                           .refuse = desktop::in_language("Cancel", "Odustani")},
                          [then](bool agreed) {
                              if (agreed) then();
                          });
}

void OpenProgram::files_dragged(const std::optional<desktop::DropPoint>& at) {
    // Without a point the page gets null instead of an object with x and y.
    if (!at) return bridge_.emit("files-dragged", "null");
    bridge_.emit("files-dragged", JsonWriter().object({{"x", at->x}, {"y", at->y}}).text());
}

void OpenProgram::files_dropped(const std::vector<std::string>& paths, desktop::DropPoint at) {
    JsonWriter drop;
    drop.begin_object().key("x").value(at.x).key("y").value(at.y);
    // path_list() returns finished JSON, so it goes in raw; value() would make a quoted string of
    // it. The payload looks like {"x":10,"y":20,"paths":["/a.pdf"]}.
    drop.key("paths").raw(path_list(paths)).end_object();
    bridge_.emit("files-dropped", drop.text());
}

void OpenProgram::address_not_opened(const std::string& address) {
    JsonWriter told;
    // The writer quotes and escapes the address, which keeps it one string inside the script that
    // carries the event.
    bridge_.emit("address-not-opened", told.value(address).text());
}

// The engine still has the documents with all changes. The next page takes up those that this one
// has named; nobody knows of the others, such as files that were about to be combined.
void OpenProgram::page_crashed() {
    state_.office.jobs.cancel_all();  // nobody would take what they make
    // This call also marks the page as not up, so that events wait for the next one, and releases
    // kept bytes that the session does not name. It has to come before the page is loaded again.
    const std::vector<std::string>& named = bridge_.page_restarts().documents;
    // The loop walks a copy, so that closing documents cannot disturb it.
    const auto open = state_.docs.with([](const auto& documents) { return documents; });
    for (const auto& [id, path] : open) {
        if (std::ranges::find(named, id) == named.end()) commands::close_document(state_, id);
    }
    const auto now = std::chrono::steady_clock::now();
    // The exchange stores the time of this crash and gives that of the one before. Two crashes 15
    // seconds apart count as repeated, two that are 30 seconds apart do not. The next crash is
    // measured from this one in either case.
    const bool is_repeated = now - std::exchange(last_crash_, now) < std::chrono::seconds(20);
    if (!is_repeated) return window_->load_page();
    using desktop::in_language;
    // A page that ends whenever it starts must not keep the machine busy.
    desktop::show_message(
        *window_,
        {.title = std::string(program_name),
         .text =
             in_language("The window has ended unexpectedly more than once. Your documents stay "
                         "as they are, with all changes.",
                         "Prozor se više puta neočekivano završio. Dokumenti ostaju kakvi jesu, "
                         "sa svim izmenama."),
         .agree = in_language("Start again", "Pokreni ponovo")},
        [this](bool) { window_->load_page(); });
}

}  // namespace orvan::app

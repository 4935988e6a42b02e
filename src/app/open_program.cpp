#include "open_program.h"

#include "debug_capture.h"
#include "identity.h"
#include "launch.h"
#include "platform/colour_scheme.h"
#include "platform/dialogs.h"
#include "platform/main_thread.h"

extern "C" {
extern const std::uint8_t orvan_icon_begin[];
extern const std::uint8_t orvan_icon_end[];
}

namespace orvan::app {

namespace {

constexpr const char* content_rules =
    "default-src 'none'; script-src 'self'; style-src 'self'; img-src 'self'; font-src 'self'; "
    "connect-src 'self'; base-uri 'none'; form-action 'none'; frame-ancestors 'none'";

}  // namespace

OpenProgram::OpenProgram(bool automation)
    : automation_(automation),
      platform_(std::string(program_identifier), std::string(program_name)),
      state_(platform_),
      dispatcher_(state_),
      services_(platform::Application::quit),
      bridge_(
          dispatcher_,
          [this](const std::string& service, const nlohmann::json& argument,
                 const SendReply& reply) { services_.run(*window_, service, argument, reply); },
          [this](const std::string& script) {
              platform::post_to_main_thread([this, script] { window_->run_script(script); });
          }) {}

void OpenProgram::launched(const std::vector<std::string>& arguments, const std::string& folder) {
    const LaunchFiles files = read_launch_files(arguments).resolved_in(folder);
    if (window_ == nullptr) {
        queue_launch_files(state_, files);
        open_window();
        start_debug_capture(dispatcher_);
        return;
    }
    emit_launch_files([this](auto event, const auto& payload) { bridge_.emit(event, payload); },
                      files);
    window_->present();
}

void OpenProgram::documents_opened(const std::vector<std::string>& paths) {
    state_.pending_open.with([&](std::vector<std::string>& pending) {
        pending.insert(pending.end(), paths.begin(), paths.end());
    });
    if (window_ == nullptr) return open_window();
    // A page that is not up yet will ask for the pending files.
    if (bridge_.page_is_up()) bridge_.emit("open-file", path_list(paths));
    window_->present();
}

void OpenProgram::open_window() {
    platform::follow_desktop_colour_scheme();
    window_ = std::make_unique<platform::MainWindow>(
        platform::WindowSetup{
            .title = std::string(program_name),
            .scheme = "orvan",
            .page = "orvan://app/index.html",
            .script = bridge_.page_script(),
            .content_rules = content_rules,
            .icon = ByteView(orvan_icon_begin, orvan_icon_end),
            .data_folder = platform::app_data_folder(std::string(program_identifier)),
            .width = 1280,
            .height = 840,
            .minimum_width = 900,
            .minimum_height = 600,
            .automation = automation_,
        },
        *this);
}

void OpenProgram::page_requests(platform::PageRequest request) {
    bridge_.answer(std::move(request));
}

// The page decides: it may hold unsaved work, and ends the program when that is settled.
void OpenProgram::close_requested() {
    if (!bridge_.page_is_up()) return platform::Application::quit();
    if (window_->is_responsive()) return bridge_.emit("close-requested", "null");
    platform::show_message(*window_,
                           {.title = std::string(program_name),
                            .text = "The window does not respond. Close it all the same? Changes "
                                    "that are not saved will be lost.",
                            .is_question = true},
                           [](bool agreed) {
                               if (agreed) platform::Application::quit();
                           });
}

void OpenProgram::files_dropped(const std::vector<std::string>& paths) {
    bridge_.emit("files-dropped", path_list(paths));
}

// The page starts anew with the files that were open.
void OpenProgram::page_crashed() {
    const auto open = state_.docs.with([](auto& documents) { return documents; });
    state_.pending_open.with([&](std::vector<std::string>& pending) {
        pending.clear();
        for (const auto& [id, path] : open)
            pending.push_back(path);
    });
    bridge_.page_restarts();
    window_->reload();
}

}  // namespace orvan::app

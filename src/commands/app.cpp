/*
 * Hands over the files and print captures waiting in AppState, and asks the platform about the
 * default PDF application or changes it.
 */
#include <utility>

#include "base/app_error.h"
#include "command.h"

namespace orvan::commands {

Answer take_launch_files(AppState& state, const Arguments&) {
    // Swapping in an empty list under the lock means each path is handed out once, and one added
    // meanwhile waits for the next call.
    const auto paths = state.pending_open.with(
        [](std::vector<std::string>& pending) { return std::exchange(pending, {}); });
    return paths_answer(paths);
}

// The newest capture first; older ones wait for later calls.
Answer take_launch_print_capture(AppState& state, const Arguments&) {
    // Reading and removing are one step under the lock, so two calls cannot get the same capture.
    // An empty list gives no value.
    const auto path = state.pending_print_capture.with(
        [](std::vector<std::string>& pending) -> std::optional<std::string> {
            if (pending.empty()) return std::nullopt;
            std::string last = text_of_path(pending.back());
            pending.pop_back();
            return last;
        });
    return value_answer(path);
}

Answer pdf_default_status(AppState& state, const Arguments&) {
    return object_answer({{"isDefault", state.platform.is_default_pdf_application()},
                          {"canSetProgrammatically", true},
                          {"supported", true}});
}

Answer set_default_pdf_handler(AppState& state, const Arguments&) {
    const int status = state.platform.set_default_pdf_application();
    if (status != 0) {
        throw AppError("The default PDF app could not be set (status " + std::to_string(status) +
                       ").");
    }
    return object_answer({{"outcome", "set"}});
}

}  // namespace orvan::commands

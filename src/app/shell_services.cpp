/*
 * Carries out the services that the page calls by name, from dialogs and window changes to updates
 * and leaving the program. ShellServices::run picks the branch, and the answer goes through the
 * given reply: at once, from a dialog's callback or after work on another thread. Update work is
 * posted to the workers, where exceptions become rejections, and the finished package goes to the
 * installer on the main thread. Updating takes two calls: the record that checkForUpdate answers
 * is what installUpdate expects back.
 */
#include "shell_services.h"

#include "base/file.h"
#include "base/json_values.h"
#include "base/json_writer.h"
#include "base/path_text.h"
#include "desktop/desktop_platform.h"
#include "desktop/dialogs.h"
#include "desktop/language.h"
#include "desktop/main_thread.h"
#include "desktop/speaking.h"
#include "desktop/web_address.h"
#include "identity.h"

namespace orvan::app {

using commands::Rejection;
using desktop::FileQuestion;
using nlohmann::json;

namespace {

JsonText null_json() {
    return {"null", {}};
}

template <typename Read, typename Default>
Default read_or(const json& record, const char* key, Read read, Default otherwise) {
    // A null member counts as left out. The result type is that of `otherwise`, which is why
    // callers pass std::string() and not "": that would make it a character pointer.
    const json& value = member_or_null(record, key);
    return value.is_null() ? otherwise : Default(read(value));
}

FileQuestion read_question(const json& options, FileQuestion::Kind kind) {
    using namespace commands;
    FileQuestion question{.kind = kind};
    question.multiple = read_or(options, "multiple", read_flag, false);
    question.title = read_or(options, "title", read_text, std::string());
    question.default_path = read_or(options, "defaultPath", read_path, std::string());
    // Overrides the kind the caller gave, so it must come after `question` is set up: an open
    // dialog with "directory" true becomes a question for a folder.
    if (read_or(options, "directory", read_flag, false)) question.kind = FileQuestion::Kind::Folder;
    const json& filters = member_or_null(options, "filters");
    if (filters.is_null()) return question;
    question.filters = read_list(filters, [](const json& filter) {
        return desktop::FileFilter{read_text(required_member(filter, "name")),
                                   read_list(required_member(filter, "extensions"), read_text)};
    });
    return question;
}

void reply_with_paths(const SendReply& reply, const std::vector<std::string>& paths) {
    // No paths are answered with null, not with an empty array; a single path still comes as an
    // array of one.
    if (paths.empty()) return reply(null_json());
    JsonWriter answer;
    answer.begin_array();
    for (const std::string& path : paths)
        answer.value(text_of_path(path));
    reply(answer.end_array().take());
}

void reply_with_path(const SendReply& reply, const std::vector<std::string>& paths) {
    // Same null as above, but a path is answered as a bare string, and only the first one counts.
    if (paths.empty()) return reply(null_json());
    JsonWriter answer;
    reply(answer.value(text_of_path(paths.front())).take());
}

// For work on a thread of its own, which nothing may throw out of.
template <typename Work>
void answer_or_reject(const SendReply& reply, Work work) {
    try {
        work();
    } catch (const FileError& error) {
        reply(Rejection{std::string("File error: ") + error.what()});
    } catch (const std::exception& error) {
        reply(Rejection{error.what()});
    }
}

Updates make_updates(HttpClient& http) {
    // The client stays the caller's, which keeps it alive until the request is done.
    return {update_source(), std::string(program_version), http};
}

void hand_to_installer(const std::string& package, const SendReply& reply) {
    const std::string problem = desktop::open_file(package);
    if (problem.empty()) return reply(null_json());
    // Names the path, so that the user can still find the package and open it by hand.
    reply(Rejection{"The update is ready in " + package +
                    ", but the system's installer could not be started: " + problem});
}

void reply_unless(const SendReply& reply, const std::string& problem) {
    // An empty problem means success, as with the desktop calls whose results end up here.
    if (problem.empty()) return reply(null_json());
    reply(Rejection{problem});
}

}  // namespace

bool may_open(const std::string& address) {
    const std::string site = ORVAN_PRODUCT_SITE;
    // Without the check for an empty site, an empty address or a bare "/feedback" would match.
    // Whole addresses are compared, so a longer path or an added query is refused.
    if (!site.empty() && (address == site || address == site + "/feedback")) return true;
    return address == "https://github.com/tesseract-ocr/tessdata_fast";
}

void ShellServices::run(desktop::MainWindow& window, const std::string& service,
                        const json& argument, const SendReply& reply) {
    using namespace commands;
    if (service == "openDialog") {
        // The callback holds its own copy of the reply, because the user may choose long after
        // this call has returned.
        ask_for_files(window, read_question(argument, FileQuestion::Kind::Open),
                      [reply](const auto& paths) { reply_with_paths(reply, paths); });
    } else if (service == "saveDialog") {
        ask_for_files(window, read_question(argument, FileQuestion::Kind::Save),
                      [reply](const auto& paths) { reply_with_path(reply, paths); });
    } else if (service == "message" || service == "ask") {
        // Both services share one dialog: "ask" gets a label for refusing, "message" leaves it
        // empty. Either way the page is answered with true or false.
        const desktop::Message message{
            .title = read_or(argument, "title", read_text, std::string()),
            .text = read_text(required_member(argument, "text")),
            .refuse = service == "ask" ? desktop::in_language("Cancel", "Odustani") : ""};
        show_message(window, message, [reply](bool agreed) {
            JsonWriter answer;
            reply(answer.value(agreed).take());
        });
    } else if (service == "setLanguage") {
        // Anything other than "sr" chooses English.
        desktop::choose_language(read_text(argument) == "sr" ? desktop::Language::SerbianLatin
                                                             : desktop::Language::English);
        reply(null_json());
    } else if (service == "isHeard") {
        JsonWriter answer;
        reply(answer.value(desktop::is_heard()).take());
    } else if (service == "say") {
        desktop::say(window.handle(), read_text(argument));
        reply(null_json());
    } else if (service == "minimise") {
        window.minimise();
        reply(null_json());
    } else if (service == "comeBack") {
        window.present();
        reply(null_json());
    } else if (service == "toggleFullscreen") {
        window.toggle_fullscreen();
        reply(null_json());
    } else if (service == "openUrl") {
        const std::string address = read_text(argument);
        if (!may_open(address)) return reply(Rejection{"This address cannot be opened from here."});
        reply_unless(reply, desktop::open_web_address(address));
    } else if (service == "revealInFolder") {
        desktop::reveal_file(read_path(argument),
                             [reply](const std::string& problem) { reply_unless(reply, problem); });
    } else if (service == "checkForUpdate") {
        check_for_update(reply);
    } else if (service == "installUpdate") {
        install_update(argument, reply);
    } else if (service == "restart") {
        // The list is read first, so that a malformed one stops the restart before anything is
        // answered. The reply goes out before the restart, while there is still a page to receive
        // it.
        std::vector<std::string> files = read_list(argument, read_path);
        reply(null_json());
        program_.restart(std::move(files));
    } else if (service == "exit") {
        reply(null_json());
        program_.exit();
    } else {
        reply(Rejection{"The window has no service " + service + "."});
    }
}

void ShellServices::check_for_update(const SendReply& reply) {
    // The reply is copied into the posted work, which may outlast this call. The inner lambda can
    // capture by reference, since answer_or_reject runs it on the spot.
    workers_.post([reply] {
        answer_or_reject(reply, [&] {
            HttpClient http;
            const auto update = make_updates(http).find();
            reply(update ? JsonText{update->to_json(), {}} : null_json());
        });
    });
}

// The page hands back what it was offered, so that what the user has agreed to is installed and not
// what the server offers by now.
void ShellServices::install_update(const json& record, const SendReply& reply) {
    // The record is copied for the same reason. `this` is captured for the progress events, so
    // these services must outlive the work.
    workers_.post([this, record, reply] {
        answer_or_reject(reply, [&] {
            HttpClient http;
            const Update update = Update::from_json(record);
            const Bytes package = make_updates(http).download(update, percent_reporter());
            const auto folder = desktop::app_data_folder(std::string(program_identifier));
            const std::string path = keep_package(folder / "updates", update.version, package);
            // The page is answered from there, once the installer has been started or has failed
            // to start, and not when the download ends.
            desktop::post_to_main_thread([path, reply] { hand_to_installer(path, reply); });
        });
    });
}

// One event for each percent: the network reports far more often.
Updates::OnProgress ShellServices::percent_reporter() const {
    return [this, last = std::uint64_t{0}](std::uint64_t received, std::uint64_t total) mutable {
        // With 50 of 200 bytes received this is 25. An unknown total of 0 gives 0, which avoids
        // dividing by it.
        const std::uint64_t percent = total > 0 ? received * 100 / total : 0;
        // Stores the new percent and compares the old one in a single step. `last` starts at 0, so
        // the first event is sent when the percent leaves 0; at 1000 bytes in all, 10 to 19
        // received make one event.
        if (percent == std::exchange(last, percent)) return;
        program_.emit("update-progress",
                      JsonWriter().object({{"done", percent}, {"total", 100}}).text());
    };
}

}  // namespace orvan::app

#include "shell_services.h"

#include "base/json_writer.h"
#include "commands/json_values.h"
#include "platform/dialogs.h"
#include "platform/language.h"
#include "platform/web_address.h"

namespace orvan::app {

using commands::Rejection;
using nlohmann::json;
using platform::FileQuestion;

namespace {

JsonText null_json() {
    return {"null", {}};
}

template <typename Read, typename Default>
Default read_or(const json& record, const char* key, Read read, Default otherwise) {
    const json& value = commands::member_or_null(record, key);
    return value.is_null() ? otherwise : Default(read(value));
}

FileQuestion read_question(const json& options, FileQuestion::Kind kind) {
    using namespace commands;
    FileQuestion question{.kind = kind};
    question.multiple = read_or(options, "multiple", read_flag, false);
    question.default_path = read_or(options, "defaultPath", read_text, std::string());
    if (read_or(options, "directory", read_flag, false)) question.kind = FileQuestion::Kind::Folder;
    const json& filters = member_or_null(options, "filters");
    if (filters.is_null()) return question;
    question.filters = read_list(filters, [](const json& filter) {
        return platform::FileFilter{read_text(required_member(filter, "name")),
                                    read_list(required_member(filter, "extensions"), read_text)};
    });
    return question;
}

void reply_with_paths(const SendReply& reply, const std::vector<std::string>& paths) {
    if (paths.empty()) return reply(null_json());
    JsonWriter answer;
    answer.begin_array();
    for (const std::string& path : paths)
        answer.value(path);
    reply(answer.end_array().take());
}

void reply_with_path(const SendReply& reply, const std::vector<std::string>& paths) {
    if (paths.empty()) return reply(null_json());
    JsonWriter answer;
    reply(answer.value(paths.front()).take());
}

void reply_unless(const SendReply& reply, const std::string& problem) {
    if (problem.empty()) return reply(null_json());
    reply(Rejection{problem});
}

}  // namespace

bool may_open(const std::string& address) {
    const std::string site = ORVAN_PRODUCT_SITE;
    if (!site.empty() && (address == site || address == site + "/feedback")) return true;
    return address == "https://github.com/tesseract-ocr/tessdata_fast";
}

void ShellServices::run(const platform::MainWindow& window, const std::string& service,
                        const json& argument, const SendReply& reply) {
    using namespace commands;
    if (service == "openDialog") {
        ask_for_files(window, read_question(argument, FileQuestion::Kind::Open),
                      [reply](const auto& paths) { reply_with_paths(reply, paths); });
    } else if (service == "saveDialog") {
        ask_for_files(window, read_question(argument, FileQuestion::Kind::Save),
                      [reply](const auto& paths) { reply_with_path(reply, paths); });
    } else if (service == "message" || service == "ask") {
        const platform::Message message{
            .title = read_or(argument, "title", read_text, std::string()),
            .text = read_text(required_member(argument, "text")),
            .refuse = service == "ask" ? platform::in_language("Cancel", "Odustani") : ""};
        show_message(window, message, [reply](bool agreed) {
            JsonWriter answer;
            reply(answer.value(agreed).take());
        });
    } else if (service == "setLanguage") {
        platform::choose_language(read_text(argument) == "sr" ? platform::Language::SerbianLatin
                                                              : platform::Language::English);
        reply(null_json());
    } else if (service == "openUrl") {
        const std::string address = read_text(argument);
        if (!may_open(address)) return reply(Rejection{"This address cannot be opened from here."});
        reply_unless(reply, platform::open_web_address(address));
    } else if (service == "revealInFolder") {
        platform::reveal_file(read_text(argument), [reply](const std::string& problem) {
            reply_unless(reply, problem);
        });
    } else if (service == "checkForUpdate") {
        reply(Rejection{"Updates are not set up in this build."});
    } else if (service == "exit") {
        reply(null_json());
        exit_();
    } else {
        reply(Rejection{"The window has no service " + service + "."});
    }
}

}  // namespace orvan::app

// Runs commands without a window: one JSON request a line in, one JSON answer a line out, in the
// order in which the commands end.
//
//     {"id": 1, "command": "open_pdf", "args": {"path": "a.pdf", "opId": "x"}}
//     {"id": 1, "ok": {"id": ..., "pageCount": ...}}

#include <cstdlib>
#include <iostream>
#include <mutex>
#include <stdexcept>
#include <string>

#include "commands/call_text.h"
#include "commands/dispatcher.h"

namespace {

using nlohmann::json;
using orvan::Bytes;
using orvan::JsonText;
using orvan::JsonWriter;
using orvan::commands::Call;
using orvan::commands::Rejection;
using orvan::commands::Reply;

// Commands answer from many threads; each line leaves whole.
class Output {
  public:
    void write(JsonWriter& line) {
        const JsonText text = line.take();
        const std::lock_guard lock(mutex_);
        text.expand([](std::string_view piece) { std::cout << piece; });
        std::cout << '\n' << std::flush;
    }

  private:
    std::mutex mutex_;
};

// `id` is the request's own, as JSON.
JsonWriter begin_line(const std::string& id) {
    JsonWriter line;
    line.begin_object().key("id").raw(id);
    return line;
}

void write_reply(Output& output, const std::string& id, const Reply& reply) {
    JsonWriter line = begin_line(id);
    if (const auto* answer = std::get_if<JsonText>(&reply)) {
        line.key("ok").raw(*answer);
    } else if (const auto* bytes = std::get_if<Bytes>(&reply)) {
        line.key("bytes").value(orvan::base64_encode(*bytes));
    } else {
        const Rejection& rejection = std::get<Rejection>(reply);
        line.key("error").value(rejection.text);
        if (!rejection.code.empty()) line.key("code").value(rejection.code);
    }
    output.write(line.end_object());
}

void answer_line(orvan::commands::Dispatcher& dispatcher, Output& output, const std::string& text) {
    std::string id = "null";
    try {
        json request = orvan::commands::parse_call_text(text, orvan::commands::read_base64);
        if (!request.is_object()) throw std::invalid_argument("a request is a JSON object");
        if (request.contains("id")) id = request["id"].dump();
        if (!request.contains("command") || !request["command"].is_string()) {
            throw std::invalid_argument("a request names its command");
        }
        Call call{
            .command = request["command"],
            .arguments = request.contains("args") ? std::move(request["args"]) : json::object(),
            .message =
                [&output, id](const std::string& channel, const std::string& message) {
                    JsonWriter line = begin_line(id);
                    line.key("channel").value(channel).key("message").raw(message);
                    output.write(line.end_object());
                },
            .reply = [&output, id](const Reply& reply) { write_reply(output, id, reply); },
        };
        if (dispatcher.dispatch(std::move(call))) return;
        JsonWriter line = begin_line(id);
        output.write(line.key("unknown").value(true).end_object());
    } catch (const std::exception& error) {
        write_reply(output, id, Rejection{error.what()});
    }
}

void answer_requests() {
    std::ios::sync_with_stdio(false);
    // Else reading and warnings flush std::cout beside the commands that write to it.
    std::cin.tie(nullptr);
    std::cerr.tie(nullptr);
    orvan::platform::MemoryPlatform platform;
    Output output;
    orvan::commands::AppState state(platform);
    orvan::commands::Dispatcher dispatcher(state);  // its end waits for every answer

    std::string line;
    while (std::getline(std::cin, line)) {
        if (!line.empty()) answer_line(dispatcher, output, line);
    }
}

}  // namespace

int main() {
    answer_requests();
    // Every answer is written. What the libraries would still free ends with the process.
    std::_Exit(0);
}

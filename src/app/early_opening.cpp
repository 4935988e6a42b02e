/*
 * Sends the command that opens a file before the page has asked for it, and joins its answer with
 * the page's later request. start() dispatches the command, and its reply shares one Opening with
 * this object. answers() compares a call with the path and hands the reply function of a matching
 * one to that Opening. Whichever half comes second sends the reply.
 */
#include "early_opening.h"

#include <mutex>
#include <optional>
#include <utility>

#include "base/path_text.h"

namespace orvan::app {

using commands::Call;
using commands::Dispatcher;
using commands::Reply;

namespace {

// The opId that the early opening runs under; answers() puts it in place of the page's own id when
// the page cancels.
constexpr const char* operation = "launch";

// The first drawing of a document costs the most: it starts the copy of the process that draws, and
// reads the page's fonts and pictures.
void draw_first_page(Dispatcher& dispatcher, const Reply& opened) {
    const auto* document = std::get_if<JsonText>(&opened);
    if (document == nullptr) return;
    const std::string id = nlohmann::json::parse(document->text).at("id");
    dispatcher.dispatch({.command = "render_page",
                         .arguments = {{"documentId", id}, {"index", 0}, {"scale", 1}},
                         .message = nullptr,
                         .reply = [](const Reply&) {}});
}

}  // namespace

// Of the answer and the one who asks for it, either can come first.
struct EarlyOpening::Opening {
    std::mutex mutex;
    std::optional<Reply> answer;
    std::function<void(Reply)> reply;

    // Storing one half and looking for the other is a single step under the mutex. Without it,
    // both setters could miss each other, and the page would wait forever.
    void set_answer(Reply given) {
        const std::lock_guard lock(mutex);
        answer = std::move(given);
        if (reply) reply(std::move(*answer));
    }
    void set_reply(std::function<void(Reply)> given) {
        const std::lock_guard lock(mutex);
        reply = std::move(given);
        if (answer) reply(std::move(*answer));
    }
};

void EarlyOpening::start(const std::string& path) {
    path_ = text_of_path(path);
    opening_ = std::make_shared<Opening>();
    dispatcher_.dispatch(
        {.command = "open_pdf",
         .arguments = {{"path", path_}, {"opId", operation}},
         .message = nullptr,
         .reply = [this_dispatcher = &dispatcher_, opening = opening_](Reply answer) {
             // The drawing is asked for first, because the next line moves the answer away. The
             // lambda has its own share of the Opening, so forget() can drop the other while the
             // command still runs.
             draw_first_page(*this_dispatcher, answer);
             opening->set_answer(std::move(answer));
         }});
}

bool EarlyOpening::answers(Call& call) {
    const auto has = [&](const char* key, const std::string& value) {
        // A missing key gives null, which equals no string and so does not match.
        return call.arguments.is_object() && call.arguments.value(key, nlohmann::json()) == value;
    };
    if (call.command == "cancel_open" && !asked_as_.empty() && has("opId", asked_as_)) {
        // The call goes on to the dispatcher with the changed id, as the result is false for any
        // command but open_pdf.
        call.arguments["opId"] = operation;
    }
    if (opening_ == nullptr || call.command != "open_pdf" || !has("path", path_)) return false;
    asked_as_ = call.arguments.value("opId", "");
    // The exchange empties opening_, so a second request for the same path is dispatched like any
    // other.
    std::exchange(opening_, nullptr)->set_reply(std::move(call.reply));
    return true;
}

}  // namespace orvan::app

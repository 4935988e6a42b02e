#include "page_bridge.h"

#include <openssl/crypto.h>

#include "base/fonts/dejavu.h"
#include "base/numbers.h"
#include "commands/annotations.h"
#include "commands/call_text.h"
#include "commands/comments.h"
#include "commands/redact.h"
#include "edit/typing_fonts.h"
#include "forms/field_frames.h"
#include "identity.h"
#include "invoke_key.h"
#include "page_files.h"
#include "pages/page_places.h"
#include "pdf/handlers/rendering.h"
#include "updates.h"

extern "C" {
extern const std::uint8_t orvan_bridge_begin[];
extern const std::uint8_t orvan_bridge_end[];
}

namespace orvan::app {

using commands::Rejection;
using commands::Reply;
using desktop::PageRequest;
using desktop::PageResponse;
using nlohmann::json;

namespace {

PageResponse text_response(int status, std::string_view text) {
    return {status, "text/plain", share(to_bytes(text))};
}

void replace(std::string& text, std::string_view place, std::string_view value) {
    text.replace(text.find(place), place.size(), value);
}

// The rest of the path, or none when it does not begin so.
std::optional<std::string> path_below(const PageRequest& request, std::string_view folder) {
    if (!request.path.starts_with(folder)) return std::nullopt;
    return request.path.substr(folder.size());
}

PageResponse file_response(const std::string& path) {
    SharedBytes file = page_file(path);
    if (file == nullptr) return text_response(404, "The program has no such file.");
    return {200, content_type(path), std::move(file)};
}

// A script that calls a function of bridge.js; the payload is JSON, which is script as it stands.
std::string receive_script(std::string_view kind, std::string_view name,
                           const std::string& payload) {
    JsonWriter arguments;
    arguments.value(kind).value(name).raw(payload);
    return "orvanReceive(" + arguments.text() + ")";
}

}  // namespace

PageBridge::PageBridge(commands::Dispatcher& dispatcher, Services services, RunScript run_script)
    : dispatcher_(dispatcher),
      services_(std::move(services)),
      run_script_(std::move(run_script)),
      early_opening_(dispatcher),
      key_(make_invoke_key()) {}

std::string PageBridge::page_script() const {
    std::string script(as_text(ByteView(orvan_bridge_begin, orvan_bridge_end)));
    replace(script, "@INVOKE_KEY@", key_);
    replace(script, "@VERSION@", program_version);
    replace(script, "@HAS_UPDATES@", update_source().is_set_up() ? "yes" : "no");
    return script;
}

void PageBridge::answer(PageRequest request) {
    // Pictures cannot carry a header: their key stands in the address.
    if (request.path == "/picture") request.key = request.query["key"];
    const bool is_call = request.path == "/picture" || request.path == "/places" ||
                         request.path == "/field-frames" || request.path == "/markup" ||
                         path_below(request, "/font/") || path_below(request, "/drawings/") ||
                         path_below(request, "/redaction/") || path_below(request, "/kept/") ||
                         request.path == "/signed" || request.path == "/release" ||
                         path_below(request, "/session/") || path_below(request, "/command/") ||
                         path_below(request, "/shell/");
    if (!is_call) return request.respond(file_response(request.path));
    if (request.key != key_) return request.respond(text_response(403, "The key is wrong."));
    try {
        answer_call(request);
    } catch (const std::exception& error) {
        request.respond(text_response(400, error.what()));
    }
}

void PageBridge::answer_call(PageRequest& request) {
    if (request.path == "/picture") return draw_page(request);

    json argument = parse_body(request);
    // It can hold a PIN, or be large; the reply needs neither.
    OPENSSL_cleanse(request.body.data(), request.body.size());
    request.body = {};
    const auto send_reply = [this, request](Reply answer) { reply(request, std::move(answer)); };
    if (request.path == "/release") {
        kept_.release(read_u64(argument));
        return send_reply(JsonText{"null", {}});
    }
    if (const auto kept = path_below(request, "/kept/")) {
        Bytes bytes = argument.get_binary();
        if (*kept == "read") return send_reply(std::move(bytes));
        JsonWriter number;
        number.byte_array(share(std::move(bytes)));
        return send_reply(number.take());
    }
    if (request.path == "/places") {
        return dispatcher_.run_apart(
            [id = read_text(argument)](commands::AppState& state) -> commands::Answer {
                return JsonText{pages::page_places(state.engine, id), {}};
            },
            send_reply);
    }
    if (request.path == "/markup") {
        return dispatcher_.run_apart(
            [id = read_text(argument)](commands::AppState& state) -> commands::Answer {
                return commands::list_markup(state, id);
            },
            send_reply);
    }
    if (request.path == "/field-frames") {
        return dispatcher_.run_apart(
            [id = read_text(argument)](commands::AppState& state) -> commands::Answer {
                return JsonText{forms::field_frames(state.engine, id), {}};
            },
            send_reply);
    }
    if (const auto font = path_below(request, "/font/")) {
        return answer_font(*font, argument, send_reply);
    }
    if (const auto drawings = path_below(request, "/drawings/")) {
        return answer_drawings(*drawings, argument, send_reply);
    }
    if (const auto redaction = path_below(request, "/redaction/")) {
        return answer_redaction(*redaction, argument, send_reply);
    }
    if (request.path == "/signed") {
        return dispatcher_.run_apart(
            [id = read_text(argument)](commands::AppState& state) -> commands::Answer {
                const bool is_signed = state.engine.request(
                    pdf::RequestKind::ReadDocument, id,
                    [](pdf::EngineDocument& document) { return document.has_signatures(); });
                return JsonText{is_signed ? "true" : "false", {}};
            },
            send_reply);
    }
    if (const auto session = path_below(request, "/session/")) {
        return answer_session(*session, argument, send_reply);
    }
    if (const auto service = path_below(request, "/shell/")) {
        return services_(*service, argument, send_reply);
    }
    const std::string command = *path_below(request, "/command/");
    commands::Call call = make_call(command, std::move(argument), send_reply);
    if (!early_opening_.answers(call) && !dispatcher_.dispatch(std::move(call))) {
        send_reply(Rejection{"There is no command " + command + "."});
    }
    // The page listens for events before it calls its first command.
    page_is_up_ = true;
    for (const std::string& script : std::exchange(waiting_events_, {}))
        run_script_(script);
}

// The fonts in which people type what goes into a document.
void PageBridge::answer_font(const std::string& request, const json& argument,
                             const SendReply& send_reply) {
    using namespace commands;
    if (request == "stand-in") {
        const std::string name = read_text(argument);
        const ByteView font = name == "serif"        ? fonts::dejavu_serif()
                              : name == "serif-bold" ? fonts::dejavu_serif_bold()
                              : name == "mono"       ? fonts::dejavu_sans_mono()
                              : name == "mono-bold"  ? fonts::dejavu_sans_mono_bold()
                              : name == "sans-bold"  ? fonts::dejavu_sans_bold()
                                                     : fonts::dejavu_sans();
        return send_reply(Bytes(font.begin(), font.end()));
    }
    dispatcher_.run_apart(
        [document = read_text(required_member(argument, "document")),
         page = read_u64(required_member(argument, "page")),
         objects =
             read_list(required_member(argument, "objects"), read_u64)](AppState& state) -> Answer {
            return JsonText{edit::typing_fonts(state.engine, document, page, objects), {}};
        },
        send_reply);
}

// What the page has drawn is no part of the document: commands that take no drawings need one that
// has them.
void PageBridge::answer_drawings(const std::string& request, const json& argument,
                                 const SendReply& send_reply) {
    const bool is_copy = request == "copy";
    dispatcher_.run_apart(
        [is_copy, document = read_text(required_member(argument, "document")),
         drawings = read_list(required_member(argument, "drawings"),
                              annotate::read_annotation_input)](commands::AppState& state) {
            return is_copy ? commands::copy_with_drawings(state, document, drawings)
                           : commands::lay_drawings(state, document, drawings);
        },
        send_reply);
}

// What hinders a redaction, which its refusal does not tell.
void PageBridge::answer_redaction(const std::string& request, const json& argument,
                                  const SendReply& send_reply) {
    using namespace commands;
    const std::string document = read_text(required_member(argument, "document"));
    const auto answer = request == "obstacles" ? redaction_obstacles
                        : request == "pages"   ? refusing_pages
                                               : delete_redaction_obstacles;
    dispatcher_.run_apart([document, answer](AppState& state) { return answer(state, document); },
                          send_reply);
}

void PageBridge::answer_session(const std::string& request, const json& argument,
                                const SendReply& send_reply) {
    using namespace commands;
    if (request == "former") return send_reply(JsonText{session_.text, {}});
    session_ = {read_text(required_member(argument, "text")),
                read_list(required_member(argument, "keptBytes"), read_u64),
                read_list(required_member(argument, "documents"), read_text)};
    send_reply(JsonText{"null", {}});
}

void PageBridge::draw_page(const PageRequest& request) {
    const auto text = [&](const char* name) {
        const auto entry = request.query.find(name);
        return entry == request.query.end() ? std::string() : entry->second;
    };
    const auto whole = [&](const char* name) {
        return parse_number<std::int32_t>(text(name)).value();
    };
    const std::string document = text("document");
    const auto index = parse_number<std::uint32_t>(text("index")).value();
    const double scale = parse_number<double>(text("scale")).value();
    const auto send_picture = [request, this](Reply answer) {
        auto* picture = std::get_if<Bytes>(&answer);
        if (picture == nullptr) return reply(request, std::move(answer));
        request.respond({200, "image/png", share(std::move(*picture))});
    };
    if (!request.query.contains("left")) {
        const json arguments{{"documentId", document}, {"index", index}, {"scale", scale}};
        dispatcher_.dispatch(make_call("render_page", arguments, send_picture));
        return;
    }
    const pdf::PixelArea part{whole("left"), whole("top"), whole("width"), whole("height")};
    dispatcher_.run_apart(
        [=](commands::AppState& state) -> commands::Answer {
            return pdf::render_page_part_png(state.engine, document, index,
                                             static_cast<float>(scale), part);
        },
        send_picture);
}

commands::Call PageBridge::make_call(std::string command, json arguments, SendReply send_reply) {
    return {.command = std::move(command),
            .arguments = std::move(arguments),
            .message =
                [this](const std::string& channel, const std::string& message) {
                    run_script_(receive_script("channel", channel, message));
                },
            .reply = std::move(send_reply)};
}

json PageBridge::parse_body(const PageRequest& request) {
    const auto read_bytes = [this](const json& value) -> std::optional<Bytes> {
        if (!value.is_number()) return commands::read_base64(value);
        const SharedBytes kept = kept_.find(read_u64(value));
        if (kept == nullptr) return std::nullopt;
        return *kept;
    };
    return commands::parse_call_text(as_text(request.body), read_bytes);
}

void PageBridge::reply(const PageRequest& request, Reply answer) {
    if (const auto* rejection = std::get_if<Rejection>(&answer)) {
        return request.respond(text_response(422, rejection->text));
    }
    if (auto* bytes = std::get_if<Bytes>(&answer)) {
        return request.respond({200, "application/octet-stream", share(std::move(*bytes))});
    }
    const std::string text = std::get<JsonText>(answer).joined([this](const SharedBytes& bytes) {
        JsonWriter kept;
        kept.begin_object().key("$bytes").begin_array();
        kept.value(kept_.keep(bytes)).value(bytes->size());
        return kept.end_array().end_object().text();
    });
    request.respond({200, "application/json", share(to_bytes(text))});
}

void PageBridge::emit(std::string_view event, const std::string& payload) {
    const std::string script = receive_script("event", event, payload);
    if (page_is_up_) {
        run_script_(script);
    } else {
        waiting_events_.push_back(script);
    }
}

const PageSession& PageBridge::page_restarts() {
    page_is_up_ = false;
    early_opening_.forget();
    kept_.release_all_but(session_.kept_bytes);
    return session_;
}

}  // namespace orvan::app

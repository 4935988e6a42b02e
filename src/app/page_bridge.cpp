/*
 * Answers requests from the page in the web view and sends scripts to it. Files of the page are
 * unpacked from data inside the program and need no key; pictures and services do. A service
 * request has its JSON body parsed, runs a member function from a table, and ends in reply(),
 * which makes a response of the answer. Byte arrays inside JSON answers stay in kept_ and travel
 * as numbers, which parse_body() turns into bytes again. Events wait in a list until the page has
 * called a command.
 */
#include "page_bridge.h"

#include <brotli/decode.h>
#include <openssl/crypto.h>

#include <algorithm>
#include <array>
#include <map>
#include <stdexcept>

#include "base/numbers.h"
#include "commands/call_text.h"
#include "identity.h"
#include "invoke_key.h"
#include "updates.h"

extern "C" {
// These symbols bound two pieces of data linked into the program: the script for the page and the
// pack of its files.
extern const std::uint8_t orvan_bridge_begin[];
extern const std::uint8_t orvan_bridge_end[];
extern const std::uint8_t orvan_page_begin[];
extern const std::uint8_t orvan_page_end[];
}

namespace orvan::app {

using commands::Rejection;
using commands::Reply;
using desktop::PageRequest;
using desktop::PageResponse;
using nlohmann::json;

namespace {

// A view into the pack with the unpacked length, which page_file() needs to make room before it
// decodes.
struct PackedFile {
    ByteView brotli;
    std::size_t size = 0;
};

// The pack, made by tools/pack_page.mjs, begins with one line for each file, "PACKED SIZE PATH",
// and an empty line; the files' Brotli streams follow in the same order.
std::map<std::string_view, PackedFile> read_pack() {
    const ByteView pack(orvan_page_begin, orvan_page_end);
    const std::string_view text = as_text(pack);
    // The end of the last line and the empty line make two breaks in a row; the streams begin
    // right behind them.
    std::size_t data = text.find("\n\n") + 2;
    std::map<std::string_view, PackedFile> files;
    // Stops at the empty line. From "120 400 /index.html" it takes 120 packed and 400 unpacked
    // bytes, and the next file's stream begins 120 bytes further on.
    for (std::size_t at = 0; text[at] != '\n';) {
        const std::size_t first_space = text.find(' ', at);
        const std::size_t second_space = text.find(' ', first_space + 1);
        const std::size_t end = text.find('\n', second_space);
        const auto packed = parse_number<std::size_t>(text.substr(at, first_space - at)).value();
        const auto size =
            parse_number<std::size_t>(text.substr(first_space + 1, second_space - first_space - 1))
                .value();
        // Path and stream are views into the pack, which stays in memory as long as the program
        // runs.
        files[text.substr(second_space + 1, end - second_space - 1)] = {pack.subspan(data, packed),
                                                                        size};
        data += packed;
        at = end + 1;
    }
    return files;
}

// Null when none has the path.
SharedBytes page_file(std::string_view path) {
    // The pack is read on the first call; C++ lets one thread do it while others wait.
    static const std::map<std::string_view, PackedFile> files = read_pack();
    const auto file = files.find(path);
    if (file == files.end()) return nullptr;
    const auto& [brotli, size] = file->second;
    Bytes bytes(size);
    // The decoder reads the room from this variable and writes back how much it filled. A smaller
    // result would leave zeros at the end of the file, so it counts as damage.
    std::size_t written = size;
    if (BrotliDecoderDecompress(brotli.size(), brotli.data(), &written, bytes.data()) !=
            BROTLI_DECODER_RESULT_SUCCESS ||
        written != size) {
        throw std::logic_error("a file of the page is damaged in the program");
    }
    return share(std::move(bytes));
}

std::string content_type(std::string_view path) {
    constexpr std::array<std::pair<std::string_view, const char*>, 7> types{{
        {".html", "text/html"},
        {".js", "text/javascript"},
        {".css", "text/css"},
        {".svg", "image/svg+xml"},
        {".png", "image/png"},
        {".woff2", "font/woff2"},
        {".json", "application/json"},
    }};
    for (const auto& [ending, type] : types) {
        if (path.ends_with(ending)) return type;
    }
    return "application/octet-stream";
}

PageResponse text_response(int status, std::string_view text, std::string_view reason = {}) {
    return {status, "text/plain", share(to_bytes(text)), std::string(reason)};
}

void replace(std::string& text, std::string_view place, std::string_view value) {
    // Replaces the first occurrence. The place must be in the text: otherwise find() gives npos
    // and replace() throws.
    text.replace(text.find(place), place.size(), value);
}

PageResponse file_response(const std::string& path) {
    SharedBytes file = page_file(path);
    if (file == nullptr) return text_response(404, "The program has no such file.");
    return {200, content_type(path), std::move(file)};
}

// A script that calls a function of bridge.js; the payload is JSON, which is script as it stands.
std::string receive_script(std::string_view kind, std::string_view name,
                           const std::string& payload) {
    // The event "open-file" with the payload ["/a.pdf"] becomes
    // orvanReceive("event","open-file",["/a.pdf"]). The payload goes in raw and therefore has to
    // be valid JSON.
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

// This script is how the page gets the key that answer() later compares with its requests.
std::string PageBridge::page_script() const {
    std::string script(as_text(ByteView(orvan_bridge_begin, orvan_bridge_end)));
    replace(script, "@INVOKE_KEY@", key_);
    replace(script, "@VERSION@", program_version);
    replace(script, "@HAS_UPDATES@", update_source().is_set_up() ? "yes" : "no");
    return script;
}

// What the page asks of the bridge itself. A path that ends with a slash takes whatever follows.
const PageBridge::Service* PageBridge::find_service(std::string_view path) {
    static constexpr auto services = std::to_array<Service>({
        {"/command/", &PageBridge::run_command},
        {"/shell/", &PageBridge::run_shell_service},
        {"/kept/keep", &PageBridge::keep_bytes},
        {"/kept/read", &PageBridge::read_bytes},
        {"/release", &PageBridge::release_bytes},
        {"/session/keep", &PageBridge::keep_session},
        {"/session/former", &PageBridge::former_session},
    });
    // Paths without a slash at the end must match as a whole: "/command/open_pdf" finds the first
    // entry, while "/release/1" finds none and is then looked up as a file.
    const auto* service = std::ranges::find_if(services, [&](const Service& one) {
        return one.path.ends_with('/') ? path.starts_with(one.path) : path == one.path;
    });
    return service == services.end() ? nullptr : service;
}

void PageBridge::answer(PageRequest request) {
    const bool is_picture = request.path == "/picture";
    const Service* service = find_service(request.path);
    // Files come before the check of the key, because the page has to load before it can send one.
    if (!is_picture && service == nullptr) {
        return request.respond(file_response(request.path));
    }
    // Pictures cannot carry a header: their key stands in the address.
    const std::string& key = is_picture ? request.query["key"] : request.key;
    // A picture address without a key gives an empty text here, which does not match.
    if (key != key_) return request.respond(text_response(403, "The key is wrong."));
    // An exception while the request is read or handed on, such as for a missing argument, becomes
    // a 400 with its message.
    try {
        if (is_picture) return draw_page(request);
        // The parsed argument owns its values, so the raw body can be wiped right afterwards.
        json argument = parse_body(request);
        // It can hold a PIN, or be large; the reply needs neither.
        OPENSSL_cleanse(request.body.data(), request.body.size());
        // Emptied before the lambda below copies the request, so that the copy carries no body.
        request.body = {};
        // "/command/open_pdf" leaves "open_pdf"; a path that matched as a whole leaves an empty
        // name.
        const std::string name = request.path.substr(service->path.size());
        (this->*service->answer)(name, std::move(argument), [this, request](Reply answer) {
            reply(request, std::move(answer));
        });
    } catch (const std::exception& error) {
        request.respond(text_response(400, error.what()));
    }
}

void PageBridge::run_command(const std::string& name, json argument, const SendReply& send_reply) {
    commands::Call call = make_call(name, std::move(argument), send_reply);
    // The early opening is asked first, since it may take over this call or change the id in a
    // cancel request. The call has its own copy of send_reply, so the original can still report an
    // unknown command.
    if (!early_opening_.answers(call) && !dispatcher_.dispatch(std::move(call))) {
        send_reply(Rejection{"There is no command " + name + "."});
    }
    // The page listens for events before it calls its first command.
    page_is_up_ = true;
    // The list is emptied before the scripts run, so that each waiting event is sent once, in the
    // order of arrival.
    for (const std::string& script : std::exchange(waiting_events_, {}))
        run_script_(script);
}

void PageBridge::run_shell_service(const std::string& name, json argument,
                                   const SendReply& send_reply) {
    services_(name, argument, send_reply);
}

void PageBridge::keep_bytes(const std::string&, json argument, const SendReply& send_reply) {
    JsonWriter number;
    // The array goes out as part of a JSON answer, so reply() keeps it and sends the page its
    // number. An argument that is not bytes makes get_binary() throw.
    number.byte_array(share(std::move(argument.get_binary())));
    send_reply(number.take());
}

void PageBridge::read_bytes(const std::string&, json argument, const SendReply& send_reply) {
    // parse_body() has already fetched the bytes by their number, so they are just sent back as
    // they are.
    send_reply(Bytes(std::move(argument.get_binary())));
}

void PageBridge::release_bytes(const std::string&, json argument, const SendReply& send_reply) {
    // Here the number itself is the argument. One that is not kept any more is ignored.
    kept_.release(read_u64(argument));
    send_reply(JsonText{"null", {}});
}

void PageBridge::keep_session(const std::string&, json argument, const SendReply& send_reply) {
    // All three parts are read before the assignment, so a missing one throws and leaves the
    // former session in place. The two lists decide in page_restarts() and
    // OpenProgram::page_crashed() what outlives a crash.
    session_ = {read_text(required_member(argument, "text")),
                read_list(required_member(argument, "keptBytes"), read_u64),
                read_list(required_member(argument, "documents"), read_text)};
    send_reply(JsonText{"null", {}});
}

void PageBridge::former_session(const std::string&, json, const SendReply& send_reply) {
    // The text goes out unchanged as JSON, so the page must have stored JSON.
    send_reply(JsonText{session_.text, {}});
}

void PageBridge::draw_page(const PageRequest& request) {
    const auto& query = request.query;
    const auto whole = [&](const char* name) {
        // A missing parameter or one that is not a number throws, and answer() responds with 400.
        return parse_number<std::int32_t>(query.at(name)).value();
    };
    json arguments{{"documentId", query.at("document")},
                   {"index", whole("index")},
                   {"scale", parse_number<double>(query.at("scale")).value()}};
    // An area is optional, but "left" makes the other three sides required.
    if (query.contains("left")) {
        for (const char* side : {"left", "top", "width", "height"})
            arguments["area"][side] = whole(side);
    }
    // The request is copied into the reply function, as the picture may be ready after this method
    // has returned.
    dispatcher_.dispatch(make_call("render_page", std::move(arguments), [=, this](Reply answer) {
        auto* picture = std::get_if<Bytes>(&answer);
        // Anything but bytes, such as a rejection, gets the usual response.
        if (picture == nullptr) return reply(request, std::move(answer));
        request.respond({200, "image/png", share(std::move(*picture))});
    }));
}

commands::Call PageBridge::make_call(std::string command, json arguments, SendReply send_reply) {
    return {.command = std::move(command),
            .arguments = std::move(arguments),
            .message =
                [this](const std::string& channel, const std::string& message) {
                    // Unlike events, these messages do not wait for page_is_up_.
                    run_script_(receive_script("channel", channel, message));
                },
            .reply = std::move(send_reply)};
}

json PageBridge::parse_body(const PageRequest& request) {
    const auto read_bytes = [this](const json& value) -> std::optional<Bytes> {
        // Bytes in a body are either the number of a kept array or Base64 text. A number that was
        // released gives none.
        return value.is_number() ? kept_.copy(read_u64(value)) : commands::read_base64(value);
    };
    return commands::parse_call_text(as_text(request.body), read_bytes);
}

void PageBridge::reply(const PageRequest& request, Reply answer) {
    // The page can tell a command's refusal, 422, from a malformed request, 400, and a wrong key,
    // 403.
    if (const auto* rejection = std::get_if<Rejection>(&answer)) {
        return request.respond(text_response(422, rejection->text, rejection->code));
    }
    if (auto* bytes = std::get_if<Bytes>(&answer)) {
        return request.respond({200, "application/octet-stream", share(std::move(*bytes))});
    }
    // Each byte array in the answer is kept and replaced by its number and the memory it adds:
    // number 7 with 2048 new bytes becomes {"$bytes":[7,2048]}.
    const std::string text = std::get<JsonText>(answer).joined([this](const SharedBytes& bytes) {
        const KeptBytes::Kept kept = kept_.keep(bytes);
        JsonWriter number;
        number.begin_object().key("$bytes").begin_array();
        number.value(kept.number).value(kept.memory);
        return number.end_array().end_object().text();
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

// Prepares for a new page: events wait again, the early opening is dropped, and of the kept bytes
// those that the session names remain, because the next page can still ask for them.
const PageSession& PageBridge::page_restarts() {
    page_is_up_ = false;
    early_opening_.forget();
    kept_.release_all_but(session_.kept_bytes);
    return session_;
}

}  // namespace orvan::app

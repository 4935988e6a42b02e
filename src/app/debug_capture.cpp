/*
 * Captures one web page at start if an environment variable names an address, through the same
 * dispatcher as other commands, and writes the outcome as one line to standard error.
 */
#include "debug_capture.h"

#include <cstdlib>
#include <iostream>

#include "base/unicode.h"

namespace orvan::app {

namespace {

std::string outcome(const commands::Reply& reply) {
    if (const auto* rejection = std::get_if<commands::Rejection>(&reply)) {
        return "ERROR: " + rejection->text;
    }
    // The text is a JSON string with the path, or null: "/tmp/a.pdf" in quotes gives OK ->
    // /tmp/a.pdf, and null gives canceled.
    const auto path = nlohmann::json::parse(std::get<JsonText>(reply).text);
    return path.is_null() ? "canceled" : "OK -> " + path.get<std::string>();
}

}  // namespace

void start_debug_capture(commands::Dispatcher& dispatcher) {
    const char* address = std::getenv("ORVANPDF_DEBUG_WEBCAPTURE");
    // A value that is not UTF-8 is passed over, since JSON strings have to be UTF-8.
    if (address == nullptr || !is_utf8(address)) return;
    dispatcher.dispatch({.command = "capture_web_page",
                         .arguments = {{"url", address}},
                         .message = nullptr,
                         .reply = [](const commands::Reply& reply) {
                             std::cerr << "[webcapture-debug] " + outcome(reply) + "\n";
                         }});
}

}  // namespace orvan::app

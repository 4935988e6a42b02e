#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "app_state.h"
#include "arguments.h"
#include "base/bytes.h"
#include "base/json_writer.h"
#include "base/path_text.h"

namespace orvan::commands {

// What a command gives back: JSON, or raw bytes that no JSON tree is ever made of.
using Answer = std::variant<JsonText, Bytes>;

inline Answer null_answer() {
    return JsonText{"null", {}};
}
inline Answer json_answer(JsonWriter& json) {
    return json.take();
}
inline Answer path_answer(const std::string& path) {
    JsonWriter json;
    json.value(text_of_path(path));
    return json_answer(json);
}
inline Answer paths_answer(const std::vector<std::string>& paths) {
    JsonWriter json;
    json.begin_array();
    for (const std::string& path : paths)
        json.value(text_of_path(path));
    json.end_array();
    return json_answer(json);
}

// Reads its arguments, calls one function of its domain, writes the answer. Throws AppError with
// the text for the user, ArgumentError for arguments that do not fit.
using Handler = Answer (*)(AppState&, const Arguments&);

struct Command {
    std::string_view name;
    Handler handler = nullptr;
    bool synchronous = false;  // short work only; answered on the calling thread
};

// All 136 commands; null for a name that none has. Each domain's file defines its handlers.
const Command* find_command(std::string_view name);

}  // namespace orvan::commands

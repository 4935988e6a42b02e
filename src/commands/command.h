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
// What JsonWriter::value() writes.
template <typename... Value>
Answer value_answer(const Value&... value) {
    JsonWriter json;
    return json_answer(json.value(value...));
}
inline Answer object_answer(std::initializer_list<JsonMember> members) {
    JsonWriter json;
    return json_answer(json.object(members));
}
inline Answer path_answer(const std::string& path) {
    return value_answer(text_of_path(path));
}
template <typename... Items>
Answer list_answer(const Items&... items) {
    JsonWriter json;
    return json_answer(json.list(items...));
}
inline Answer paths_answer(const std::vector<std::string>& paths) {
    return list_answer(paths | std::views::transform(text_of_path));
}
// What `write(json, values...)` writes.
template <typename Write, typename... Values>
Answer written_answer(Write write, const Values&... values) {
    JsonWriter json;
    write(json, values...);
    return json_answer(json);
}

// A command reads its arguments, calls one function of its domain and writes the answer. It throws
// AppError with the text for the user, ArgumentError for arguments that do not fit.
#define COMMAND(name) Answer name(AppState&, const Arguments&);
#include "commands.inc"

}  // namespace orvan::commands

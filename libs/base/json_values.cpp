/*
 * Turns JSON values into C++ values, or throws a ValueError that says what was found and what was
 * expected. The readers check the JSON type first and the range second: refuse_type reports a
 * wrong kind, refuse_value a right kind that does not fit. parse_strict_json produces the values
 * from text and reports the JSON library's own parse errors as ValueError too.
 */
#include "json_values.h"

#include <cmath>
#include <nlohmann/json.hpp>
#include <set>

#include "path_text.h"

namespace orvan {

using nlohmann::json;

namespace {

std::string describe(const json& value) {
    switch (value.type()) {
        case json::value_t::null:
            return "null";
        case json::value_t::boolean:
            return "boolean `" + value.dump() + "`";
        case json::value_t::number_integer:
        case json::value_t::number_unsigned:
            return "integer `" + value.dump() + "`";
        case json::value_t::number_float:
            return "floating point `" + value.dump() + "`";
        case json::value_t::string:
            return "string \"" + value.get_ref<const std::string&>() + '"';
        case json::value_t::object:
            return "map";
        case json::value_t::discarded:
            return "a key given twice";
        // Arrays and binary values, as both stand for lists.
        default:
            return "sequence";
    }
}

}  // namespace

json parse_strict_json(std::string_view text) {
    // A stack with one set for each open object, so a key may recur at another depth:
    // {"a":{"a":1}} is accepted, {"a":1,"a":2} is not.
    std::vector<std::set<std::string>> keys;  // of the objects whose end has not been read
    const auto check = [&](int, json::parse_event_t event, json& parsed) {
        if (event == json::parse_event_t::object_start) {
            keys.emplace_back();
        } else if (event == json::parse_event_t::object_end) {
            keys.pop_back();
        } else if (event == json::parse_event_t::key) {
            const auto name = parsed.get<std::string>();
            // This ValueError is no json::exception, so it passes the catch below unchanged.
            if (!keys.back().insert(name).second)
                throw ValueError("duplicate field `" + name + "`");
        }
        // True keeps the value; false would drop it from the result.
        return true;
    };
    try {
        return json::parse(text, check);
    } catch (const json::exception& error) {
        throw ValueError(error.what());
    }
}

void refuse_type(const json& found, std::string_view expected) {
    throw ValueError("invalid type: " + describe(found) + ", expected " + std::string(expected));
}

void refuse_value(const json& found, std::string_view expected) {
    throw ValueError("invalid value: " + describe(found) + ", expected " + std::string(expected));
}

// The reference points into the JSON value and is valid only as long as that is.
const std::string& read_text(const json& value) {
    if (!value.is_string()) refuse_type(value, "a string");
    return value.get_ref<const std::string&>();
}

std::string read_path(const json& value) {
    return path_of_text(read_text(value));
}

bool read_flag(const json& value) {
    if (!value.is_boolean()) refuse_type(value, "a boolean");
    return value.get<bool>();
}

float read_f32(const json& value) {
    if (!value.is_number()) refuse_type(value, "f32");
    const auto number = value.get<float>();
    // JSON numbers are stored as doubles, so 1e39 is a valid number but becomes infinite as a
    // float.
    if (!std::isfinite(number)) refuse_value(value, "f32");
    return number;
}

std::uint64_t read_unsigned(const json& value, std::uint64_t max, std::string_view type) {
    if (!value.is_number_integer()) refuse_type(value, type);
    // The sign is checked before the conversion to unsigned, where -1 would become the largest
    // 64-bit number and pass as a u64.
    if (!value.is_number_unsigned() && value.get<std::int64_t>() < 0) refuse_value(value, type);
    const auto number = value.get<std::uint64_t>();
    if (number > max) refuse_value(value, type);
    return number;
}

std::int32_t read_i32(const json& value) {
    if (!value.is_number_integer()) refuse_type(value, "i32");
    // Large unsigned numbers need their own check, because the conversion to int64_t wraps:
    // 18446744073709551615 would become -1 and look like a valid i32.
    const bool too_large = value.is_number_unsigned() && value.get<std::uint64_t>() > INT32_MAX;
    const auto number = value.get<std::int64_t>();
    if (too_large || number < INT32_MIN || number > INT32_MAX) refuse_value(value, "i32");
    return static_cast<std::int32_t>(number);
}

void for_each_element(const json& value, const std::function<void(const json&)>& read) {
    if (value.is_binary()) {
        for (const std::uint8_t number : value.get_binary())
            read(number);
        return;
    }
    if (!value.is_array()) refuse_type(value, "a sequence");
    for (const json& element : value)
        read(element);
}

bool is_null(const json& value) {
    return value.is_null();
}

const json& member_or_null(const json& object, std::string_view key) {
    static const json null;
    // find() gives end() for a value that is no object, so such a value yields null as well.
    const auto member = object.find(key);
    return member == object.end() ? null : *member;
}

const json& required_member(const json& object, std::string_view key) {
    const auto member = object.find(key);
    if (member == object.end()) throw ValueError("missing field `" + std::string(key) + "`");
    return *member;
}

}  // namespace orvan

#pragma once

#include <cstdint>
#include <functional>
#include <limits>
#include <nlohmann/json_fwd.hpp>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

namespace orvan {

// A JSON value is not what its reader expects. what() says so without naming the argument:
// "invalid type: null, expected a string".
class ValueError : public std::runtime_error {
    using std::runtime_error::runtime_error;
};

// Refuses an object that has a key twice: of which reader would the value be? Throws ValueError.
nlohmann::json parse_strict_json(std::string_view text);

[[noreturn]] void refuse_type(const nlohmann::json& found, std::string_view expected);
[[noreturn]] void refuse_value(const nlohmann::json& found, std::string_view expected);

const std::string& read_text(const nlohmann::json& value);
std::string read_path(const nlohmann::json& value);  // as the system knows it
bool read_flag(const nlohmann::json& value);
float read_f32(const nlohmann::json& value);  // any JSON number that a 32-bit float can hold

// Integers as they are written in JSON; 1.0 is none.
std::uint64_t read_unsigned(const nlohmann::json& value, std::uint64_t max, std::string_view type);
std::int32_t read_i32(const nlohmann::json& value);
inline std::uint8_t read_u8(const nlohmann::json& value) {
    return static_cast<std::uint8_t>(read_unsigned(value, 0xFF, "u8"));
}
inline std::uint16_t read_u16(const nlohmann::json& value) {
    return static_cast<std::uint16_t>(read_unsigned(value, 0xFFFF, "u16"));
}
inline std::uint32_t read_u32(const nlohmann::json& value) {
    return static_cast<std::uint32_t>(read_unsigned(value, 0xFFFF'FFFF, "u32"));
}
inline std::uint64_t read_u64(const nlohmann::json& value) {
    return read_unsigned(value, std::numeric_limits<std::uint64_t>::max(), "u64");
}

// Calls `read` with each element of a list. Long lists of small numbers arrive as binary values
// (see parse_call_text); here they are lists again.
void for_each_element(const nlohmann::json& value,
                      const std::function<void(const nlohmann::json&)>& read);

template <typename Read>
auto read_list(const nlohmann::json& value, Read read) {
    std::vector<std::decay_t<decltype(read(value))>> list;
    for_each_element(value, [&](const nlohmann::json& element) { list.push_back(read(element)); });
    return list;
}

bool is_null(const nlohmann::json& value);

// The member `key` of an object, null when it is absent.
const nlohmann::json& member_or_null(const nlohmann::json& object, std::string_view key);
const nlohmann::json& required_member(const nlohmann::json& object, std::string_view key);

}  // namespace orvan

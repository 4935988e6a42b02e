#pragma once

#include <cstdint>
#include <initializer_list>
#include <limits>
#include <nlohmann/json.hpp>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>

namespace orvan {

// A JSON value is not what its reader expects. what() says so without naming the argument:
// "invalid type: null, expected a string".
class ValueError : public std::runtime_error {
    using std::runtime_error::runtime_error;
};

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
inline std::uint64_t read_u64(const nlohmann::json& value) {
    return read_unsigned(value, std::numeric_limits<std::uint64_t>::max(), "u64");
}

// Calls `read` with each element of a list. Long lists of small numbers arrive as binary values
// (see parse_call_text); here they are lists again.
template <typename Read>
auto read_list(const nlohmann::json& value, Read read) {
    std::vector<std::decay_t<decltype(read(value))>> list;
    if (value.is_binary()) {
        for (const std::uint8_t number : value.get_binary())
            list.push_back(read(number));
        return list;
    }
    if (!value.is_array()) refuse_type(value, "a sequence");
    list.reserve(value.size());
    for (const nlohmann::json& element : value)
        list.push_back(read(element));
    return list;
}

// The member `key` of an object, null when it is absent.
const nlohmann::json& member_or_null(const nlohmann::json& object, std::string_view key);
const nlohmann::json& required_member(const nlohmann::json& object, std::string_view key);

// The records of commands. One comes as an object, or as a list of its members in their order.
// Members that it does not know are passed over; one that is given twice is an error (see
// parse_call_text).
class Record {
  public:
    bool has(std::string_view member) const { return find(member) != nullptr; }
    // As an object may leave out: null stands for these. A list has to hold them all.
    const nlohmann::json& required(std::string_view member) const;
    const nlohmann::json& optional(std::string_view member) const;
    // For a member with a default value: a list may end before it.
    const nlohmann::json& with_default(std::string_view member) const;

    std::optional<std::string> optional_text(std::string_view member) const;

  private:
    template <typename Read>
    friend auto read_record(const nlohmann::json&, std::string_view,
                            std::initializer_list<std::string_view>, Read);

    Record(const nlohmann::json& value, std::string_view type,
           std::initializer_list<std::string_view> members);
    const nlohmann::json* find(std::string_view member) const;  // null: not there
    [[noreturn]] void refuse_length() const;
    void refuse_surplus() const;

    const nlohmann::json& value_;
    std::string_view type_;
    std::initializer_list<std::string_view> members_;
};

// Calls `read` with the record; `type` names it in errors ("struct NormRect"). `members` stand in
// the order in which a list gives them, and are best read in the same.
template <typename Read>
auto read_record(const nlohmann::json& value, std::string_view type,
                 std::initializer_list<std::string_view> members, Read read) {
    const Record record(value, type, members);
    auto result = read(record);
    record.refuse_surplus();
    return result;
}

}  // namespace orvan

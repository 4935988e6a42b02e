#pragma once

#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>

#include "json_values.h"

namespace orvan {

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

// For members that may be null or absent.
template <typename Read>
auto read_unless_null(const nlohmann::json& value, Read read)
    -> std::optional<std::decay_t<decltype(read(value))>> {
    if (is_null(value)) return std::nullopt;
    return read(value);
}

// Where a member's value goes. One whose place may stay empty may be null or absent.
template <typename Result, typename Value, typename Read>
struct Member {
    std::string_view name;
    Value Result::*place;
    Read read;

    void fill(const Record& record, Result& result) const {
        if constexpr (requires(Value value) { value.has_value(); }) {
            result.*place = read_unless_null(record.optional(name), read);
        } else {
            result.*place = read(record.required(name));
        }
    }
};
template <typename Read>
auto list_of(Read read) {
    return [read](const nlohmann::json& value) { return read_list(value, read); };
}

// A record with nothing but such members:
//
//     read_members(value, "struct Size", Member{"width", &Size::width, read_f32}, ...)
template <typename Result, typename... Values, typename... Reads>
Result read_members(const nlohmann::json& value, std::string_view type,
                    const Member<Result, Values, Reads>&... members) {
    return read_record(value, type, {members.name...}, [&](const Record& record) {
        Result result;
        (members.fill(record, result), ...);
        return result;
    });
}

// One of the names, as a text or as the only key of an object. Answers its place among them.
std::size_t read_variant(const nlohmann::json& value, std::initializer_list<std::string_view> names,
                         std::string_view type);

}  // namespace orvan

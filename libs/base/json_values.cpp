#include "json_values.h"

#include <algorithm>
#include <cmath>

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
        default:
            return "sequence";
    }
}

}  // namespace

void refuse_type(const json& found, std::string_view expected) {
    throw ValueError("invalid type: " + describe(found) + ", expected " + std::string(expected));
}

void refuse_value(const json& found, std::string_view expected) {
    throw ValueError("invalid value: " + describe(found) + ", expected " + std::string(expected));
}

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
    if (!std::isfinite(number)) refuse_value(value, "f32");
    return number;
}

std::uint64_t read_unsigned(const json& value, std::uint64_t max, std::string_view type) {
    if (!value.is_number_integer()) refuse_type(value, type);
    if (!value.is_number_unsigned() && value.get<std::int64_t>() < 0) refuse_value(value, type);
    const auto number = value.get<std::uint64_t>();
    if (number > max) refuse_value(value, type);
    return number;
}

std::int32_t read_i32(const json& value) {
    if (!value.is_number_integer()) refuse_type(value, "i32");
    const bool too_large = value.is_number_unsigned() && value.get<std::uint64_t>() > INT32_MAX;
    const auto number = value.get<std::int64_t>();
    if (too_large || number < INT32_MIN || number > INT32_MAX) refuse_value(value, "i32");
    return static_cast<std::int32_t>(number);
}

const json& member_or_null(const json& object, std::string_view key) {
    static const json null;
    const auto member = object.find(key);
    return member == object.end() ? null : *member;
}

const json& required_member(const json& object, std::string_view key) {
    const auto member = object.find(key);
    if (member == object.end()) throw ValueError("missing field `" + std::string(key) + "`");
    return *member;
}

Record::Record(const json& value, std::string_view type,
               std::initializer_list<std::string_view> members)
    : value_(value), type_(type), members_(members) {
    if (value.is_binary()) refuse_surplus();
    if (!value.is_object() && !value.is_array()) refuse_type(value, type);
}

const json* Record::find(std::string_view member) const {
    if (value_.is_array()) {
        const auto place = static_cast<std::size_t>(
            std::find(members_.begin(), members_.end(), member) - members_.begin());
        return place < value_.size() ? &value_[place] : nullptr;
    }
    const auto entry = value_.find(member);
    if (entry == value_.end()) return nullptr;
    if (entry->is_discarded()) {
        throw ValueError("duplicate field `" + std::string(member) + "`");
    }
    return &*entry;
}

const json& Record::required(std::string_view member) const {
    if (const json* value = find(member)) return *value;
    if (value_.is_array()) refuse_length();
    throw ValueError("missing field `" + std::string(member) + "`");
}

const json& Record::optional(std::string_view member) const {
    return value_.is_array() ? required(member) : with_default(member);
}

const json& Record::with_default(std::string_view member) const {
    static const json null;
    const json* value = find(member);
    return value ? *value : null;
}

std::optional<std::string> Record::optional_text(std::string_view member) const {
    const json& text = optional(member);
    if (text.is_null()) return std::nullopt;
    return read_text(text);
}

void Record::refuse_length() const {
    throw ValueError("invalid length " + std::to_string(value_.size()) + ", expected " +
                     std::string(type_) + " with " + std::to_string(members_.size()) +
                     (members_.size() == 1 ? " element" : " elements"));
}

void Record::refuse_surplus() const {
    const std::size_t length = value_.is_binary()  ? value_.get_binary().size()
                               : value_.is_array() ? value_.size()
                                                   : 0;
    if (length <= members_.size()) return;
    throw ValueError("invalid length " + std::to_string(length) +
                     ", expected fewer elements in array");
}

}  // namespace orvan

/*
 * Reads a record's members from a JSON object by key or from a JSON list by place, where the place
 * is that of the key in the list of members. The three accessors go through find() and differ only
 * in what they make of an absent member. The value is held by reference and the member names as
 * views, so both have to outlive the record.
 */
#include "json_record.h"

#include <algorithm>

namespace orvan {

using nlohmann::json;

JsonRecord::JsonRecord(const json& value, std::string_view type,
                       std::initializer_list<std::string_view> members)
    : value_(value), type_(type), members_(members) {
    if (!value.is_object() && !value.is_array()) refuse_type(value, type);
    // Only a list that is too long is refused here. A short one passes until a member beyond its
    // end is asked for, as that member may have a default.
    if (value.is_array() && value.size() > members_.size()) {
        throw ValueError("invalid length " + std::to_string(value.size()) +
                         ", expected fewer elements in array");
    }
}

const json* JsonRecord::find(std::string_view key) const {
    if (value_.is_object()) {
        const auto member = value_.find(key);
        return member == value_.end() ? nullptr : &*member;
    }
    // A key that is not among the members gets the place members_.size(), which no accepted list
    // reaches, so it is absent too. In a list of two, the third member has place 2 and is absent.
    const auto place =
        static_cast<std::size_t>(std::ranges::find(members_, key) - members_.begin());
    return place < value_.size() ? &value_[place] : nullptr;
}

void JsonRecord::refuse_length() const {
    throw ValueError("invalid length " + std::to_string(value_.size()) + ", expected " + type_ +
                     " with " + std::to_string(members_.size()) + " elements");
}

const json& JsonRecord::member(std::string_view key) const {
    if (const json* found = find(key)) return *found;
    if (value_.is_array()) refuse_length();
    throw ValueError("missing field `" + std::string(key) + "`");
}

const json& JsonRecord::nullable_member(std::string_view key) const {
    // A list cannot leave out a place in its middle, so one that ends early is an error here,
    // whereas an object gets null.
    if (value_.is_array()) return member(key);
    return member_or_default(key);
}

const json& JsonRecord::member_or_default(std::string_view key) const {
    // Static, as callers receive a reference to it.
    static const json null;
    const json* found = find(key);
    return found == nullptr ? null : *found;
}

std::size_t read_variant(const json& value, std::initializer_list<std::string_view> names,
                         std::string_view type) {
    // An object counts only with exactly one key, which is the name; its value is left to the
    // caller. With the names "a" and "b", both "b" and {"b": 5} give 1.
    const bool is_map = value.is_object() && value.size() == 1;
    if (!value.is_string() && !is_map) refuse_type(value, type);
    const std::string& name = is_map ? value.begin().key() : value.get_ref<const std::string&>();
    const auto* const found = std::ranges::find(names, name);
    if (found != names.end()) return static_cast<std::size_t>(found - names.begin());
    std::string expected;
    for (const std::string_view known : names)
        expected += (expected.empty() ? "`" : ", `") + std::string(known) + "`";
    throw ValueError("unknown variant `" + name + "`, expected one of " + expected);
}

}  // namespace orvan

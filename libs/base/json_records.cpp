/*
 * Reads command records from JSON objects or lists, looking members up by name or by place.
 * read_record builds the Record, lets the caller's function take the members, and only then checks
 * for surplus elements, so a bad element is reported before a list's excess length. The Record
 * borrows the value, the type name and the list of members, and therefore must not be kept after
 * that call.
 */
#include "json_records.h"

#include <algorithm>
#include <nlohmann/json.hpp>

namespace orvan {

using nlohmann::json;

Record::Record(const json& value, std::string_view type,
               std::initializer_list<std::string_view> members)
    : value_(value), type_(type), members_(members) {
    // A binary value is a list of bytes that was packed. It is refused either way, but one with
    // more bytes than members gets the error about its length, and a shorter one falls through to
    // the type error.
    if (value.is_binary()) refuse_surplus();
    if (!value.is_object() && !value.is_array()) refuse_type(value, type);
}

const json* Record::find(std::string_view member) const {
    if (value_.is_array()) {
        const auto place = static_cast<std::size_t>(
            std::find(members_.begin(), members_.end(), member) - members_.begin());
        // A list that ends before this place lacks the member; whether that is an error is up to
        // the caller.
        return place < value_.size() ? &value_[place] : nullptr;
    }
    const auto entry = value_.find(member);
    if (entry == value_.end()) return nullptr;
    // A discarded value marks a key that was given twice. It is noticed only when the member is
    // looked up, so a repeated key that nobody reads does no harm.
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
    // For a list this insists on the element, which may itself be null; for an object, absence
    // becomes null.
    return value_.is_array() ? required(member) : with_default(member);
}

const json& Record::with_default(std::string_view member) const {
    // Static, since the reference returned outlives this call.
    static const json null;
    const json* value = find(member);
    return value ? *value : null;
}

std::optional<std::string> Record::optional_text(std::string_view member) const {
    const json& text = optional(member);
    // Null and absent both give nullopt; a value of another type than string still throws.
    if (text.is_null()) return std::nullopt;
    return read_text(text);
}

void Record::refuse_length() const {
    throw ValueError("invalid length " + std::to_string(value_.size()) + ", expected " +
                     std::string(type_) + " with " + std::to_string(members_.size()) +
                     (members_.size() == 1 ? " element" : " elements"));
}

void Record::refuse_surplus() const {
    // An object counts as length 0 and so passes, whatever unknown members it has. Three elements
    // for two members are refused, two or fewer are not.
    const std::size_t length = value_.is_binary()  ? value_.get_binary().size()
                               : value_.is_array() ? value_.size()
                                                   : 0;
    if (length <= members_.size()) return;
    throw ValueError("invalid length " + std::to_string(length) +
                     ", expected fewer elements in array");
}

std::size_t read_variant(const json& value, std::initializer_list<std::string_view> names,
                         std::string_view type) {
    // The name is the text itself or the key of an object with one member, whose value the caller
    // reads. An object with no key or with two is a type error, not an unknown variant.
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

#include "json_records.h"

namespace orvan {

using nlohmann::json;

json read_record(const json& value, std::string_view type,
                 std::initializer_list<std::string_view> keys, std::size_t required) {
    if (value.is_object()) {
        for (std::size_t i = 0; i < required; ++i)
            required_member(value, keys.begin()[i]);
        return value;
    }
    if (!value.is_array()) refuse_type(value, type);
    const auto refuse_length = [&](const std::string& expected) {
        throw ValueError("invalid length " + std::to_string(value.size()) + ", expected " +
                         expected);
    };
    if (value.size() < required) {
        refuse_length(std::string(type) + " with " + std::to_string(keys.size()) + " elements");
    }
    if (value.size() > keys.size()) refuse_length("fewer elements in array");
    json record = json::object();
    for (std::size_t i = 0; i < value.size(); ++i)
        record[std::string(keys.begin()[i])] = value[i];
    return record;
}

}  // namespace orvan

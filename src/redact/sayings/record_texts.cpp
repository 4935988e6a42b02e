/*
 * Changes the strings within a JSON object through a callback and writes the object out again.
 * Values still to be looked at wait in a list, which nested objects and arrays add their parts to.
 */
#include "record_texts.h"

#include <nlohmann/json.hpp>
#include <vector>

namespace orvan::redact {

namespace {

using Json = nlohmann::ordered_json;

Json parsed_record(const std::string& text) {
    if (!text.starts_with('{')) return {};
    // Broken JSON gives a discarded value instead of an exception, and that is no object either.
    return Json::parse(text, nullptr, false);
}

bool is_key(const std::string& member) {
    return member == "id" || member == "uuid";
}

}  // namespace

bool is_record(const std::string& text) {
    return parsed_record(text).is_object();
}

std::optional<std::string> changed_record(
    const std::string& record,
    const std::function<std::optional<std::string>(const std::string&)>& change) {
    Json whole = parsed_record(record);
    bool is_changed = false;
    std::vector<Json*> open{&whole};
    while (!open.empty()) {
        Json& value = *open.back();
        open.pop_back();
        if (value.is_string()) {
            const auto other = change(value.get<std::string>());
            if (!other) continue;
            value = *other;
            is_changed = true;
        } else if (value.is_object()) {
            // What stands under a key is skipped whole, even an object or array.
            for (auto& [member, part] : value.items())
                if (!is_key(member)) open.push_back(&part);
        } else if (value.is_array()) {
            for (Json& part : value)
                open.push_back(&part);
        }
    }
    if (!is_changed) return std::nullopt;
    // Bytes that are not UTF-8 become U+FFFD here; by default, dump would throw.
    return whole.dump(-1, ' ', false, Json::error_handler_t::replace);
}

}  // namespace orvan::redact

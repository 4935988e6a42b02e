/*
 * Parses JSON with a callback that holds one set of key names for each object still open, so that
 * a name met twice in one object ends the parse with a ValueError.
 */
#include "strict_json.h"

#include <nlohmann/json.hpp>
#include <set>
#include <vector>

namespace orvan::office {

using nlohmann::json;

json parse_strict_json(std::string_view text) {
    std::vector<std::set<std::string>> keys;  // of the objects whose end has not been read
    const auto check = [&](int, json::parse_event_t event, json& parsed) {
        if (event == json::parse_event_t::object_start) {
            keys.emplace_back();
        } else if (event == json::parse_event_t::object_end) {
            // The same name may come again in another object: {"a": {"a": 1}} passes.
            keys.pop_back();
        } else if (event == json::parse_event_t::key) {
            const auto name = parsed.get<std::string>();
            if (!keys.back().insert(name).second)
                throw ValueError("duplicate field `" + name + "`");
        }
        return true;
    };
    try {
        return json::parse(text, check);
    } catch (const json::exception& error) {
        throw ValueError(error.what());
    }
}

}  // namespace orvan::office

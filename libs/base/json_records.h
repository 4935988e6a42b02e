#pragma once

#include <initializer_list>
#include <string_view>

#include "json_values.h"

namespace orvan {

// A record's members under their keys. Records are given as objects, or as lists of their values in
// the order of `keys`, of which those behind the first `required` may be left out. Throws
// ValueError, also when a required member is absent; `type` names the record in its text.
nlohmann::json read_record(const nlohmann::json& value, std::string_view type,
                           std::initializer_list<std::string_view> keys, std::size_t required);

}  // namespace orvan

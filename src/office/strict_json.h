#pragma once

#include <string_view>

#include "base/json_values.h"

namespace orvan::office {

// Refuses an object that has a key twice: of which reader would the value be? Throws ValueError.
nlohmann::json parse_strict_json(std::string_view text);

}  // namespace orvan::office

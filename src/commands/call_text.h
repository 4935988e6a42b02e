#pragma once

#include <functional>
#include <nlohmann/json_fwd.hpp>
#include <optional>
#include <string_view>

#include "base/bytes.h"

namespace orvan::commands {

// Turns what stands behind the key "$bytes" into the bytes it means. None: the object stays as it
// is, and whoever reads the argument refuses it.
using BytesReader = std::function<std::optional<Bytes>(const nlohmann::json&)>;

// The form in which bytes travel as text.
std::optional<Bytes> read_base64(const nlohmann::json& value);

// Parses the JSON text of a call. A document among the arguments must not become a tree, which
// would take 16 times its size: long arrays of numbers from 0 to 255, and objects of the one key
// "$bytes", become binary values. A key given twice gets a discarded value, which no reader takes.
// Throws std::invalid_argument with the parser's message.
nlohmann::json parse_call_text(std::string_view text, const BytesReader& read_bytes);

}  // namespace orvan::commands

#pragma once

#include <nlohmann/json.hpp>
#include <string_view>

#include "commands/command.h"

namespace orvan::app {

// What the page asks of the program to show documents, beside the commands: answered on a thread of
// its own, and open to nobody else.
struct PageQuestion {
    std::string_view path;
    commands::Answer (*answer)(commands::AppState&, const nlohmann::json& argument);
};

// Null for a path that belongs to none.
const PageQuestion* find_page_question(std::string_view path);

}  // namespace orvan::app

#pragma once

#include <string>
#include <string_view>

namespace orvan::create {

// What people type as a web address, as a whole one: "example.org" becomes "https://example.org".
// Throws AppError for what is none.
std::string captured_address(std::string_view typed);

}  // namespace orvan::create

#pragma once

#include <string>
#include <string_view>

namespace orvan::desktop {

// An address that a link may send to the system: http, https, mailto or tel.
bool is_web_address(std::string_view address);

// Opens the address in the system's browser or mail program. Answers the system's error text,
// empty when there was none.
std::string open_web_address(const std::string& address);

}  // namespace orvan::desktop

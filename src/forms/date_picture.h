#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace orvan::forms {

// Dates and times written after pictures such as "mm/dd/yyyy" or "h:MM tt".

// The date or time that people typed, in whatever order the picture suggests; none when it is no
// such. A date without a year is one of `current_year`.
std::optional<std::string> format_date(std::string_view picture, std::string_view value,
                                       int current_year);

}  // namespace orvan::forms

#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace orvan::forms {

// Dates and times written after pictures such as "mm/dd/yyyy" or "h:MM tt".

bool names_whole_date(std::string_view picture);  // with its year

// The date or time that people typed, in whatever order the picture suggests, unless it can't be
// meant so: dots stand behind the day first, and there is no month 31. None when it is no date. One
// without a year is one of `current_year`.
std::optional<std::string> format_date(std::string_view picture, std::string_view value,
                                       int current_year);

}  // namespace orvan::forms

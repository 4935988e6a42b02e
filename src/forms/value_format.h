#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "behaviours.h"

namespace orvan::forms {

// Values as people read them, and the other way round.
//
// Separators come in styles: 0 is 1,234.56, 1 is 1234.56, 2 is 1.234,56, 3 is 1234,56 and 4 is
// 1'234.56. Negative numbers likewise: 0 has a minus sign, 2 and 3 have brackets, others nothing. 1
// and 3 are red, or a loss would read as a gain.

// None when the value does not suit the format.
std::optional<std::string> format_field_value(const FieldBehaviour& format, std::string_view value);

// What people type, or read there, as the field keeps it: numbers with nothing but its own decimal
// mark. Postal codes and the like lose the marks that their format adds anyway if they have more
// letters than `limit`; 0: there is none.
std::string kept_value(const FieldBehaviour& format, std::string_view typed, std::size_t limit);

bool is_shown_in_red(const FieldBehaviour& format, std::string_view value);

// The number that a value stands for. By the field's own format first, so that "12,50" is twelve
// and a half where the comma is the decimal mark.
std::optional<double> numeric_field_value(const std::optional<FieldBehaviour>& format,
                                          std::string_view value);

// Why the value does not fit into the range; none when it does, or is no number.
std::optional<std::string> range_violation_message(const RangeValidate& range,
                                                   const std::optional<FieldBehaviour>& format,
                                                   std::string_view value);

// Why the value is no number, date or time as the field wants it, or can be taken for two; none
// when all is well. Telephone and postal numbers of other countries are taken as they are.
std::optional<std::string> format_violation_message(const FieldBehaviour& format,
                                                    std::string_view value);

}  // namespace orvan::forms

#pragma once

#include <string>

namespace orvan::redact {

// What dates look like in text without accents: "12.03.2024", "12. i 13. marta 2024", "March 3rd",
// "août 2023", "15. XI 1987". Whether the numbers can be days and months is left to a check.
std::string date_expression();

}  // namespace orvan::redact

#pragma once

#include <string_view>

#include "patterns.h"

namespace orvan::redact {

// Whether the words before a number say that it is another one than is looked for: "Invoice No.",
// "PIB:". `before` is the text in front of it; where that has none, `heading` is what the table
// calls it. People say "my number is" of phones as well, so that tells nothing of a number that
// begins as those do.
bool is_named_otherwise(PatternId sought, std::string_view before, std::string_view heading,
                        bool is_dialled);

}  // namespace orvan::redact

#pragma once

#include <string_view>

#include "patterns.h"

namespace orvan::redact {

// Whether the words before a number say that it is another one than is looked for: "Invoice No.",
// "PIB:". `before` is the text in front of it; where that has none, `heading` is what the table
// calls it. What looks like it already, as "555-0199" does, may still be called a number: only the
// names of other ones tell then.
bool is_named_otherwise(PatternId sought, std::string_view before, std::string_view heading,
                        bool looks_like_it);

}  // namespace orvan::redact

#pragma once

#include <string_view>

#include "patterns.h"

namespace orvan::redact {

// Whether the words before a number say that it is another one than is looked for: "Invoice No.",
// "PIB:". Where its text has none in front of it, that is told by what the page calls the place.
// What looks like it already, as "555-0199" does, may still be called a number: only the names of
// other ones tell then.
bool is_named_otherwise(PatternId sought, std::string_view text, const PatternMatch& number,
                        const HeadingOf& heading_of, bool looks_like_it);

}  // namespace orvan::redact

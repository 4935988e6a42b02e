#pragma once

#include <string_view>
#include <vector>

#include "expression.h"

namespace orvan::redact {

// Adds what is only told by the phone number before it: extensions, "ext. 204", and others that are
// written as its end, "021/555-018, 555-019" and "030 5550-1840 bis -1844".
void add_further_phones(std::string_view text, std::vector<PatternMatch>& phones);

}  // namespace orvan::redact

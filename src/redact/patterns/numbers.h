#pragma once

#include <string_view>
#include <vector>

#include "expression.h"

namespace orvan::redact {

// Often nothing but a blank parts two numbers, and the groups of one as well: "Tel 0117 496 0777
// 0117 496 0778 12 March". A number ends where the next one begins: of all ways in which the digits
// of a text can be read, the one is taken that leaves the fewest over.
struct Numbers {
    std::vector<PatternMatch> phones;
    std::vector<PatternMatch> cards;
    std::vector<PatternMatch> accounts;  // and others that are known by their form
};

// `dates` are those of the text.
Numbers read_numbers(std::string_view text, const std::vector<PatternMatch>& dates);

}  // namespace orvan::redact

#pragma once

#include <set>
#include <string>
#include <string_view>

namespace orvan::sign {

// What people may take a name for: by its looks, whatever alphabets its letters are from, and as it
// is read. Accents, blanks and the order of the letters tell no two people apart. Two names that
// share one of these can be mistaken for each other.
std::set<std::string> guises_of(std::string_view name);

}  // namespace orvan::sign

#pragma once

#include <string>
#include <string_view>

namespace orvan {

// Names sorted by their keys stand as people list them: "page 2" before "page 10", capitals beside
// small letters, "č" after "c".
std::string natural_key(std::string_view utf8);

}  // namespace orvan

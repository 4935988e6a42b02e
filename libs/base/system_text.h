#pragma once

#include <string>

namespace orvan {

// What an error number means, such as "No such file or directory". Always in English, whatever the
// locale: the page has these texts in its own languages.
std::string system_text(int error_number);

}  // namespace orvan

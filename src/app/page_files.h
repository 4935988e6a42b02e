#pragma once

#include <string>
#include <string_view>

#include "base/bytes.h"

namespace orvan::app {

// A file of the page that is compiled into the program; null when none has the path.
SharedBytes page_file(std::string_view path);

std::string content_type(std::string_view path);

}  // namespace orvan::app

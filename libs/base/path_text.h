#pragma once

#include <string>
#include <string_view>

namespace orvan {

// The system's names are bytes of any kind, while the page knows text only. In the text of a path,
// each byte that is not UTF-8 stands as one character of a private range, so that every path finds
// its way back, also after the page has given the name another ending.
std::string text_of_path(std::string_view path);
std::string path_of_text(std::string_view text);

}  // namespace orvan

#pragma once

#include <string>
#include <string_view>

namespace orvan::redact {

// The words of an office file or web page: those between its tags, once joined, since formats part
// a word anywhere, and once apart; and what attributes say of pictures, links and authors.
std::string words_of_markup(std::string_view text);

}  // namespace orvan::redact

#pragma once

#include <string_view>

namespace orvan {

// Whether a list such as "Title Author" has the word.
constexpr bool has_word(std::string_view list, std::string_view word) {
    while (!list.empty()) {
        const std::string_view next = list.substr(0, list.find(' '));
        if (next == word) return true;
        list.remove_prefix(next.size() < list.size() ? next.size() + 1 : next.size());
    }
    return false;
}

}  // namespace orvan

#pragma once

#include <string_view>

namespace orvan::redact {

// How a line is set that a word ends.
struct WordEnd {
    bool begins_line = false;  // nothing else stands before the word
    bool is_full = false;      // not even a letter more had room behind it
    bool flows_on = false;     // a sentence does
};

// Whether an address goes on from the end of a line, which `begun` stands before, to the `rest` in
// the next one. Programs break them behind a sign, or where a whole line has no room for them;
// elsewhere a name, a town or the end of a sentence stands above an address.
bool is_broken_address(std::u32string_view begun, std::u32string_view rest, const WordEnd& end);

}  // namespace orvan::redact

#pragma once

#include <functional>
#include <optional>
#include <set>
#include <string>
#include <string_view>

namespace orvan::redact {

// Letters and digits as somebody would search for them: in lower case, without accents, ligatures
// taken apart, Serbian ones in Latin.
using Words = std::set<std::u32string>;

// Adds what is compared of a character: nothing of signs.
void append_compared(std::u32string& word, char32_t code);

// Calls `visit` for each word of a text, with where it stands, in the order of their beginnings.
// Short ones tell nothing by themselves and are left out, but for initials and names ("Ng"), and so
// are "http", "www" and the like.
//  - Dates and numbers that signs divide ("12.05.1980", "AB-7") come as one, without the signs, and
//    then once more in parts.
//  - One with figures behind it comes without them as well: "Petrov2" has a footnote.
//  - One that is broken at the end of a line or page ("Tay- lor") comes whole as well.
//  - Two words side by side come together, too, in the order of the alphabet: "horvat milena".
//    Families share their names: each can still stand on a page when the person has gone from all.
//  - Where no spaces part the words, as in Chinese, every two neighbours are one.
void for_each_word(
    std::u32string_view text,
    const std::function<void(std::u32string word, std::size_t begin, std::size_t end)>& visit);

// Whether it is such a pair.
bool is_pair(const std::u32string& word);

Words words_of(std::u32string_view text);

// Those that somebody would find in this one: the word itself, and longer ones within it, as names
// change their endings.
Words found_in(const std::u32string& word, const Words& words);

// The text with a black box in the place of each such word; none when it has none. The box does not
// tell how long the word was.
std::optional<std::string> blackened(const std::string& text, const Words& words);

}  // namespace orvan::redact

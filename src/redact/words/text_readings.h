#pragma once

#include <algorithm>
#include <array>
#include <string>
#include <string_view>
#include <vector>

namespace orvan::redact {

// Ways in which files write letters with others, so that no search finds them.

// Takes it off the text, without its end.
std::string_view take_line(std::string_view& text);

// Bytes as two digits behind a sign: "=C4=87", or "%C4%87".
std::string unescaped(std::string_view text, char escape);

// "Peri&#x107;" as "Perić". Signs with a meaning in XML stay as they are.
std::string decoded_letters(std::string_view text);

// The same with "=", and with lines that go on behind one.
std::string quoted_printable(std::string_view text);

// Whatever else stands between the letters means nothing.
std::string base64(std::string_view text);

// What else a text may say, whatever program wrote it: with its escapes read ("Peri\\u0107"), and
// with the lines joined that were folded, as in calendars and cards.
std::vector<std::string> other_readings(const std::string& text);

// What may be words among a program's data: letters of one byte, in no matter which character set,
// and of two, up to the `last` one that anybody looks for.
std::string narrow_words(std::string_view data);
std::string wide_words(std::string_view data, char32_t last);

// Data that a text has within, in letters.
std::vector<std::string> packed_data(std::string_view text);

}  // namespace orvan::redact

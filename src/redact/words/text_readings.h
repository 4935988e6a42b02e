#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace orvan::redact {

// Ways in which files write letters with others, so that no search finds them.

// Bytes as two digits behind a sign: "=C4=87", or "%C4%87".
std::string unescaped(std::string_view text, char escape);

// "Peri&#x107;" as "Perić". Signs with a meaning in XML stay as they are.
std::string decoded_letters(std::string_view text);

// What else a text may say, whatever program wrote it: with its escapes read ("Peri\\u0107"),
// without the commands of its format, and with the lines joined that were folded, as in calendars
// and cards. Its letters may be those of any character set, or stand there as in XML.
std::vector<std::string> other_readings(const std::string& text);

// What may be words among a program's data: letters of one byte, in no matter which character set,
// and of two, up to the `last` one that anybody looks for.
std::string narrow_words(std::string_view data);
std::string wide_words(std::string_view data, char32_t last);

// Data that a text has within, in letters.
std::vector<std::string> packed_data(std::string_view text);

}  // namespace orvan::redact

#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace orvan {

bool is_utf8(std::string_view text);

// The text with every broken sequence replaced by U+FFFD.
std::string repaired_utf8(std::string_view text);

// Throws std::invalid_argument on text that is not UTF-8.
std::u16string utf16_from_utf8(std::string_view text);

// The text's characters one by one; a broken sequence becomes U+FFFD.
std::u32string code_points(std::string_view utf8);

// Every unpaired surrogate becomes U+FFFD.
std::string repaired_utf8_from_utf16(std::u16string_view text);

// The text in an older character set, such as "windows-1250"; none when it lacks a character.
std::optional<std::string> encoded(std::string_view utf8, const char* charset);

// The other way. None for a character set that nobody knows; what it lacks becomes U+FFFD.
std::optional<std::string> decoded(std::string_view bytes, const char* charset);

// Without what nobody sees but may turn or hide a part of the line: names come from strangers. The
// joiners of some scripts stay, and line breaks become blanks.
std::string seen_text(std::string_view utf8);

void append_utf8(std::string& out, char32_t code_point);
std::string utf8_of(std::u32string_view characters);

// True when every character has the Unicode property White_Space; so for the empty text.
bool is_all_white_space(std::string_view text);

// The text without White_Space characters at both ends.
std::string_view trimmed(std::string_view text);

// Each line without what trimmed() takes away.
std::vector<std::string> lines_of(std::string_view text);

}  // namespace orvan

#pragma once

#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace orvan::pdfobj {

// A /ToUnicode program with these codes only, of one byte up to 256 of them and of two beyond: a
// font that was cut must not seem to have the letters that it lost, or text edited in it would be
// invisible. None for programs in an unusual form.
std::optional<std::string> cut_to_unicode(std::string_view program, const std::vector<bool>& codes);

// The text of each code, in UTF-16BE. What is in an unusual form is left out.
std::map<std::size_t, std::string> read_to_unicode(std::string_view program);

// In UTF-16BE.
std::string utf16_of(const std::u32string& text);

// Ghostscript swaps the bytes of the letters in a ligature: "tt" becomes <74007400>. Of three, it
// adds up the last two: "ffi" becomes <6600CF00>.
std::u32string with_bytes_in_order(std::u32string letters);

// The other way: a program for codes of one or two bytes.
std::string make_to_unicode(const std::map<std::size_t, std::string>& texts, std::size_t code_size,
                            const std::string& name = "UCS");

}  // namespace orvan::pdfobj

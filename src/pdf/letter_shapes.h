#pragma once

#include <span>
#include <string>
#include <string_view>

#include "morvel/changes/page_pictures.h"

namespace orvan::pdf {

// Stands for what is no text that people can read.
inline constexpr std::string_view unread = "…";

// What people read there: fonts can call their letters whatever they like, and there can be letters
// that nobody sees. Only a word that looks like what it says is read, and only in alphabets of
// which the program carries the letters; else it is `unread`. `picture` is an RGB one.
std::string read_as_seen(std::span<const morvel::PrintedLetter> letters, const Image& picture);

// Whether what stands there looks less like any letter that differs from all digits.
bool resembles_digit(const morvel::PixelBox& place, const Image& picture);

}  // namespace orvan::pdf

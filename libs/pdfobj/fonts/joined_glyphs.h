#pragma once

#include <string>

#include "base/geometry.h"

namespace orvan::pdfobj {

// These mean something in their own font only.
constexpr bool is_private(char32_t character) {
    return character >= 0xE000 && character <= 0xF8FF;
}

// What a glyph stands for that no character leads to: a ligature, or the shape that a language has
// for one of its letters, such as "б" in Serbian. Many browsers don't tell these in their
// documents, but the computer's font of the same name draws them alike. `ink` is what it covers, in
// ems from its origin. Empty when nothing is drawn just there.
std::u32string text_of_joined_glyph(const std::string& font_name, const Rect& ink);

}  // namespace orvan::pdfobj

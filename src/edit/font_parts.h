#pragma once

#include <functional>
#include <string_view>
#include <vector>

namespace orvan::edit {

// A stretch of text that the font around it can write, or that needs another one.
struct FontPart {
    std::size_t begin = 0;
    std::size_t end = 0;
    bool fits = true;
};

// Whether the font can write the text between two places.
using FitsFont = std::function<bool(std::size_t begin, std::size_t end)>;

// Letters that the font lacks come from another one, and the rest of their word stays as it is. A
// word changes as a whole when its letters join, or when the font lacks most of them: a few
// letters that look different among the others would stand out more. So does what runs against the
// way in which the line is read: its parts would be set the other way round.
std::vector<FontPart> divide_by_font(std::u32string_view text, bool right_to_left,
                                     const FitsFont& fits);

}  // namespace orvan::edit

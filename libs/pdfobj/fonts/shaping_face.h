#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/bytes.h"
#include "base/fonts/glyph_outline.h"
#include "font_owners.h"

namespace orvan::pdfobj {

// A letter as a face draws it: a glyph, or several that belong together, such as one with accents.
struct ShapedLetter {
    struct Part {
        std::uint32_t glyph = 0;
        std::int32_t x = 0, y = 0;  // from the letter's origin
        auto operator<=>(const Part&) const = default;
    };
    std::u32string text;  // what it stands for
    std::vector<Part> parts;
    std::int32_t advance = 0;
    auto operator<=>(const ShapedLetter&) const = default;
};

// How many units an em has: letters can be drawn narrower or lower than they were designed.
struct EmSize {
    int width = 0;
    int height = 0;
    double slant = 0;  // how much further right letters are an em above the line
};

// A font file that lays out words of any script. All lengths are in units of its user's choice.
class ShapingFace {
  public:
    // The file outlives this object.
    ShapingFace(ByteView file, EmSize em);
    // One of the computer's; a collection holds several under an index.
    ShapingFace(const std::string& path, unsigned index, EmSize em);

    // 0 when the font lacks the character.
    std::uint32_t glyph(char32_t character) const;

    // A part of a line in one script and direction, as its letters stand from left to right.
    std::vector<ShapedLetter> shape(std::u32string_view line, std::size_t begin, std::size_t end,
                                    bool runs_left) const;

    void draw(fonts::GlyphOutline& outline, const ShapedLetter::Part& part) const;
    // The lowest and the highest point of its ink; none for a blank.
    std::optional<std::pair<int, int>> height_of(const ShapedLetter::Part& part) const;

  private:
    ShapingFace(const Blob& file, unsigned index, EmSize em);

    HbFont font_;
};

}  // namespace orvan::pdfobj

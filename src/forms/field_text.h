#pragma once

#include <memory>
#include <string>
#include <vector>

#include "base/geometry.h"
#include "field_fonts.h"

namespace orvan::forms {

// The letters of a field, laid out but not yet written.

struct TextRun {
    Point at;  // the line's beginning
    std::u32string text;
};

struct TextDrawing {
    std::shared_ptr<FieldFont> font;
    double size = 12;
    double baseline = 0;  // of the first line
    std::vector<TextRun> runs;
    bool is_whole = true;     // nothing of the text is cut off
    bool is_readable = true;  // no smaller than anybody can read it
};

inline constexpr double usual_size = 12;      // where a field lets viewers choose, and has room
inline constexpr double line_spacing = 1.15;  // in heights of letters

enum class TextAlignment { Left, Centre, Right };

struct TextStyle {
    std::shared_ptr<FieldFont> font;
    double size = 0;      // 0: as large as fits; any other gives way where letters would be cut off
    bool is_cut = false;  // rather than made smaller, as are the lines of a list
    TextAlignment alignment = TextAlignment::Left;
};

// Composed letters, plain blanks, no more than can ever be seen.
std::u32string drawable_text(std::string_view text);

TextDrawing lay_out_line(const std::u32string& text, const TextStyle& style, const Rect& area);

// From the top, broken where the area ends. Below it there is air, as far as `lowest`, into which
// letters of a stated size may reach.
TextDrawing lay_out_paragraphs(std::string_view text, const TextStyle& style, const Rect& area,
                               double lowest);

// One letter in each of so many cells.
TextDrawing lay_out_comb(const std::u32string& text, std::size_t cells, const TextStyle& style,
                         const Rect& area);

}  // namespace orvan::forms

#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "fonts/font_codes.h"

namespace orvan::pdfobj {

struct GraphicsState;
struct PagePainting;
struct PaintedText;

// A letter of a shown text, or a gap between two.
struct TextElement {
    bool is_letter = false;
    std::uint32_t code = 0;
    double gap = 0;  // as in TJ: thousandths of the font's size, against the direction of writing
    std::uint8_t size = 0;  // of the code in bytes, where those of the font differ
};

// What the operand of a Tj or TJ shows.
std::vector<TextElement> text_elements(std::string_view operand, const FontCodes& font);

// What a text reads as, as far as its font tells.
std::string letters_of(const PaintedText& text);

// What a drawing reads as.
struct ReadLetters {
    std::string known;
    bool are_all = true;  // else nobody can tell what the others are
};
ReadLetters letters_in(const PagePainting& painting);

// The way from the element's origin to the next one's along the line, in text space.
double advance_of(const TextElement& element, const GraphicsState& state);
double advance_of(const std::vector<TextElement>& elements, const GraphicsState& state);

// How far an em leads along the line: only widths are scaled.
double em_of(const GraphicsState& state);
// A way along the line in text space: to the right, or upwards where the letters stand below each
// other.
Matrix moved_along(double distance, const GraphicsState& state);

// The operation that shows them, "[<0102> -250 <03>] TJ"; empty when there are none.
std::string show_operation(const std::vector<TextElement>& elements, std::size_t code_size);

}  // namespace orvan::pdfobj

#pragma once

#include <string_view>
#include <vector>

#include "fonts/font_codes.h"

namespace orvan::pdfobj {

struct GraphicsState;

// A letter of a shown text, or a gap between two.
struct TextElement {
    bool is_letter = false;
    std::uint32_t code = 0;
    double gap = 0;  // as in TJ: thousandths of the font's size, to the left
};

// What the operand of a Tj or TJ shows.
std::vector<TextElement> text_elements(std::string_view operand, const FontCodes& font);

// The way from the element's origin to the next one's, in text space.
double advance_of(const TextElement& element, const GraphicsState& state);
double advance_of(const std::vector<TextElement>& elements, const GraphicsState& state);

// The operation that shows them, "[<0102> -250 <03>] TJ"; empty when there are none.
std::string show_operation(const std::vector<TextElement>& elements, std::size_t code_size);

}  // namespace orvan::pdfobj

#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "form.h"

namespace orvan::pdfobj {

// Text that stands on the page in a box of its own, drawn in a font that the file carries along.

struct FreeTextStyle {
    float size = 12;  // in points
    DrawnColor color{};
    float opacity = 1;
};

// In points, upright as the user sees it.
struct FreeTextBox {
    float width = 0;
    float height = 0;
    float baseline = 0;  // of the last line, above the lower edge
    float line_height = 0;
    float padding = 0;
};

// The text's lines as typed.
std::vector<std::string> free_text_lines(std::string_view text);

// The same, broken further where they are too long for a box of this width. Words that are longer
// than a line are split.
std::vector<std::string> wrapped_free_text(std::string_view text, float size, float box_width);

// The box that the lines need.
FreeTextBox free_text_box_metrics(const std::vector<std::string>& lines, float size);

enum class FreeTextPlace { AtTop, AtBottom };

// An appearance for a box of this size in the page's user space, upright on a page that is shown
// with this rotation in degrees. `background` is drawn first, not turned. Throws fonts::FontError.
QPDFObjectHandle new_free_text_form(const Document& document, const std::vector<std::string>& lines,
                                    const FreeTextStyle& style, int rotation, float width,
                                    float height, FreeTextPlace place,
                                    const std::string& background = "");

// Whether an appearance was made by new_free_text_form().
bool is_free_text_form(QPDFObjectHandle form);

}  // namespace orvan::pdfobj

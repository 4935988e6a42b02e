#pragma once

#include <cstdint>
#include <functional>
#include <optional>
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

// What a default appearance says, or other content: "/Helv 12 Tf 1 0 0 rg".
FreeTextStyle read_free_text_style(std::string_view operations);

// Of one, three or four numbers, as annotations state them; none for other lists.
std::optional<DrawnColor> color_of(const std::vector<double>& parts);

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

// The same, broken further where they are too long for this width. Breaks at blanks, and words that
// are longer than a line anywhere. Ends with the line behind `most_lines`: trying a size costs no
// more than what can be seen.
std::vector<std::u32string> broken_lines(
    const std::vector<std::u32string>& lines, double width,
    const std::function<double(std::u32string_view letters)>& width_of,
    std::size_t most_lines = SIZE_MAX);

// For a box of this width.
std::vector<std::string> wrapped_free_text(std::string_view text, float size, float box_width);

// The box that the lines need.
FreeTextBox free_text_box_metrics(const std::vector<std::string>& lines, float size);

enum class FreeTextPlace { AtTop, AtBottom };

// Where the text stands in a form, in the page's user space.
struct FreeTextFrame {
    float width = 0;  // of the form
    float height = 0;
    Rect area;              // in it, for the text
    int quarter_turns = 0;  // with which the page is shown, so that the text is upright
    FreeTextPlace place = FreeTextPlace::AtBottom;
};

// An appearance for the text. `background` is content that is drawn below it. Throws
// fonts::FontError.
QPDFObjectHandle new_free_text_form(const Document& document, const std::vector<std::string>& lines,
                                    const FreeTextStyle& style, const FreeTextFrame& frame,
                                    const std::string& background = "");

// Whether an appearance was made by new_free_text_form().
bool is_free_text_form(QPDFObjectHandle form);

}  // namespace orvan::pdfobj

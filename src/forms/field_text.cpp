#include "field_text.h"

#include <algorithm>

#include "base/text_order.h"
#include "base/unicode.h"
#include "pdfobj/appearances/free_text.h"

namespace orvan::forms {

namespace {

constexpr double smallest_size = 4;
constexpr double single_line = 1.3;  // with the air around it

// A page of the smallest letters.
constexpr std::size_t most_letters = 100'000;
constexpr std::size_t most_bytes = 4 * most_letters;

double aligned(TextAlignment alignment, const Rect& area, double width) {
    // What is too long is shown from its beginning.
    const double room = std::max(area.width() - width, 0.0);
    switch (alignment) {
        case TextAlignment::Centre:
            return area.left + room / 2;
        case TextAlignment::Right:
            return area.left + room;
        case TextAlignment::Left:
            break;
    }
    return area.left;
}

double centred_baseline(const FieldFont& font, double size, const Rect& area) {
    return area.bottom + (area.height() - size * font.height()) / 2 - size * font.descent();
}

double fitting_height(const FieldFont& font, const Rect& area) {
    return area.height() / (font.height() * single_line);
}

// A stated size, unless letters would be cut off above and below.
double uncut_size(const TextStyle& style, const Rect& area) {
    return std::min(style.size, std::max(area.height() / style.font->height(), smallest_size));
}

// Breaks at blanks; words that are longer than a line anywhere. Ends with the line that no longer
// fits in, so that trying a size costs no more than what can be seen.
std::vector<std::u32string> broken_lines(const std::vector<std::u32string>& paragraphs,
                                         const FieldFont& font, double width_in_ems,
                                         std::size_t most_lines) {
    std::vector<std::u32string> lines;
    for (const std::u32string& paragraph : paragraphs) {
        std::size_t begin = 0;
        std::size_t blank = std::u32string::npos;  // the last one in this line
        double length = 0;
        for (std::size_t i = 0; i < paragraph.size(); ++i) {
            if (lines.size() > most_lines) return lines;
            const char32_t character = paragraph[i];
            if (character == U' ') blank = i;
            length += font.width({&character, 1});
            if (character == U' ' || i == begin || length <= width_in_ems) continue;
            const bool has_blank = blank != std::u32string::npos;
            const std::size_t end = has_blank ? blank : i;
            lines.push_back(paragraph.substr(begin, end - begin));
            begin = has_blank ? blank + 1 : i;
            blank = std::u32string::npos;
            length = font.width(std::u32string_view(paragraph).substr(begin, i + 1 - begin));
        }
        lines.push_back(paragraph.substr(begin));
    }
    return lines;
}

}  // namespace

std::u32string drawable_text(std::string_view text) {
    std::u32string letters = composed(code_points(text.substr(0, most_bytes)));
    letters.resize(std::min(letters.size(), most_letters));
    for (char32_t& letter : letters) {
        if (letter < U' ' || letter == 0xA0) letter = U' ';
    }
    return letters;
}

TextDrawing lay_out_line(const std::u32string& text, const TextStyle& style, const Rect& area) {
    TextDrawing drawing{.font = style.font, .size = uncut_size(style, area), .runs = {}};
    const double width = style.font->width(text);
    if (style.size <= 0) {
        drawing.size = fitting_height(*style.font, area);
        if (width > 0) drawing.size = std::min(drawing.size, area.width() / width);
        drawing.size = std::max(drawing.size, smallest_size);
    }
    drawing.runs.push_back({{aligned(style.alignment, area, width * drawing.size),
                             centred_baseline(*style.font, drawing.size, area)},
                            text});
    return drawing;
}

TextDrawing lay_out_paragraphs(std::string_view text, const TextStyle& style, const Rect& area) {
    std::vector<std::u32string> paragraphs;
    for (const std::string& line : pdfobj::free_text_lines(text.substr(0, most_bytes)))
        paragraphs.push_back(drawable_text(line));
    const FieldFont& font = *style.font;
    TextDrawing drawing{.font = style.font, .size = style.size, .runs = {}};
    if (style.size <= 0) drawing.size = usual_size;
    std::vector<std::u32string> lines;
    double line_height = 0;
    for (;;) {
        line_height = drawing.size * font.height() * line_spacing;
        const double room = area.height() / line_height;
        lines = broken_lines(paragraphs, font, area.width() / drawing.size,
                             static_cast<std::size_t>(std::max(room, 0.0)) + 1);
        const bool fits = static_cast<double>(lines.size()) <= room;
        if (style.size > 0 || fits || drawing.size <= smallest_size) break;
        drawing.size -= 0.5;
    }
    double baseline = area.top - drawing.size * font.ascent();
    for (const std::u32string& line : lines) {
        const double width = font.width(line) * drawing.size;
        drawing.runs.push_back({{aligned(style.alignment, area, width), baseline}, line});
        baseline -= line_height;
    }
    return drawing;
}

TextDrawing lay_out_comb(const std::u32string& text, std::size_t cells, const TextStyle& style,
                         const Rect& area) {
    const FieldFont& font = *style.font;
    const double cell = area.width() / static_cast<double>(cells);
    const std::u32string letters = visual_order(text.substr(0, cells));
    TextDrawing drawing{.font = style.font, .size = uncut_size(style, area), .runs = {}};
    if (style.size <= 0) {
        drawing.size = fitting_height(font, area);
        for (const char32_t letter : letters) {
            const double width = font.width({&letter, 1});
            if (width > 0) drawing.size = std::min(drawing.size, cell / width);
        }
        drawing.size = std::max(drawing.size, smallest_size);
    }
    const std::size_t free = cells - std::min(letters.size(), cells);
    std::size_t place = style.alignment == TextAlignment::Left     ? 0
                        : style.alignment == TextAlignment::Centre ? free / 2
                                                                   : free;
    for (const char32_t letter : letters) {
        const double middle = area.left + (static_cast<double>(place++) + 0.5) * cell;
        const double width = font.width({&letter, 1}) * drawing.size;
        drawing.runs.push_back({{middle - width / 2, centred_baseline(font, drawing.size, area)},
                                std::u32string(1, letter)});
    }
    return drawing;
}

}  // namespace orvan::forms

#include "field_text.h"

#include <algorithm>
#include <limits>

#include "base/text_order.h"
#include "base/unicode.h"
#include "pdfobj/appearances/free_text.h"

namespace orvan::forms {

namespace {

constexpr double smallest_size = 4;   // of a text that is too long otherwise
constexpr double smallest_print = 5;  // that people read without a glass
constexpr double single_line = 1.3;   // with the air around it
constexpr double any_size = std::numeric_limits<double>::infinity();

// A page of the smallest letters.
constexpr std::size_t most_letters = 100'000;
constexpr std::size_t most_bytes = 4 * most_letters;

// The share of the free room that lies before a text.
double before(TextAlignment alignment) {
    return static_cast<int>(alignment) / 2.0;
}

// What is too long is shown from its beginning.
double aligned(TextAlignment alignment, const Rect& area, double width) {
    return area.left + before(alignment) * std::max(area.width() - width, 0.0);
}

// In the middle, but nothing of the letters is cut off. Low fields side by side have their lines on
// one height, whichever of them holds a capital with an accent.
double baseline_of(const std::u32string& text, const FieldFont& font, double size,
                   const Rect& area) {
    double baseline =
        area.bottom + (area.height() - size * font.line().height()) / 2 - size * font.line().bottom;
    for (const LetterReach& reach : {font.reach(U"\u00C9g"), font.reach(text)}) {
        baseline = std::min(baseline, area.top - size * reach.top);
        baseline = std::max(baseline, area.bottom - size * reach.bottom);
    }
    return baseline;
}

// Of one line that is as wide as there is room in size `widest`. What the form asks for is only
// made smaller where something would be cut off: some fonts state far higher lines than their
// letters need.
double fitting_size(const std::u32string& text, const TextStyle& style, double widest,
                    const Rect& area) {
    const bool is_stated = style.size > 0;
    const double line = is_stated ? 0 : style.font->line().height() * single_line;
    const double highest = area.height() / std::max(line, style.font->reach(text).height());
    const double largest =
        std::min(highest, style.is_cut ? highest : std::max(widest, smallest_size));
    return is_stated ? std::min(style.size, largest) : largest;
}

// Sizes are measured in another way than the room for them.
bool is_within(double size, double largest) {
    return size <= largest * 1.001;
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
    const double width = style.font->width(text);
    const double widest = width > 0 ? area.width() / width : any_size;
    TextDrawing drawing{
        .font = style.font, .size = fitting_size(text, style, widest, area), .runs = {}};
    drawing.is_whole = is_within(drawing.size, widest);
    drawing.is_readable = drawing.size >= smallest_print || drawing.size == style.size;
    drawing.baseline = baseline_of(text, *style.font, drawing.size, area);
    drawing.runs.push_back(
        {{aligned(style.alignment, area, width * drawing.size), drawing.baseline}, text});
    return drawing;
}

TextDrawing lay_out_paragraphs(std::string_view text, const TextStyle& style, const Rect& area,
                               double lowest) {
    std::vector<std::u32string> paragraphs;
    for (const std::string& line : pdfobj::free_text_lines(text.substr(0, most_bytes)))
        paragraphs.push_back(drawable_text(line));
    const FieldFont& font = *style.font;
    const bool is_stated = style.size > 0;
    TextDrawing drawing{
        .font = style.font, .size = is_stated ? style.size : usual_size, .runs = {}};
    double line_height = 0;
    double first_line = 0;  // in ems, from the upper edge
    std::vector<std::u32string> lines;
    for (;; drawing.size -= 0.5) {
        line_height = drawing.size * font.line().height() * line_spacing;
        const double room = std::max(area.height() / line_height, 0.0);
        lines = pdfobj::broken_lines(
            paragraphs, area.width() / drawing.size,
            [&](std::u32string_view letters) { return font.width(letters); },
            static_cast<std::size_t>(room) + 1);
        const auto count = static_cast<double>(lines.size());
        const double below =
            line_height * (count - 1) - drawing.size * font.reach(lines.back()).bottom;
        // The first line moves up where that saves the last one.
        first_line =
            std::max(font.reach(lines.front()).top,
                     std::min(font.line().top, (area.top - lowest - below) / drawing.size));
        drawing.is_whole = is_within(below + drawing.size * first_line, area.top - lowest);
        const bool has_air = count <= room;
        if ((is_stated ? drawing.is_whole : has_air) || drawing.size <= smallest_size) break;
    }
    drawing.baseline = area.top - drawing.size * first_line;
    double baseline = drawing.baseline;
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
    double widest = any_size;
    for (const char32_t letter : letters) {
        const double width = font.width({&letter, 1});
        if (width > 0) widest = std::min(widest, cell / width);
    }
    TextDrawing drawing{
        .font = style.font, .size = fitting_size(letters, style, widest, area), .runs = {}};
    drawing.baseline = baseline_of(letters, font, drawing.size, area);
    drawing.is_whole = text.size() <= cells && is_within(drawing.size, widest);
    const std::size_t free = cells - std::min(letters.size(), cells);
    auto place = static_cast<std::size_t>(before(style.alignment) * static_cast<double>(free));
    for (const char32_t letter : letters) {
        const double middle = area.left + (static_cast<double>(place++) + 0.5) * cell;
        const double width = font.width({&letter, 1}) * drawing.size;
        drawing.runs.push_back({{middle - width / 2, drawing.baseline}, std::u32string(1, letter)});
    }
    return drawing;
}

}  // namespace orvan::forms

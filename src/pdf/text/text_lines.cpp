/*
 * Cuts rows of placed texts into lines wherever a column gap parts them. cut_row walks a row from
 * left to right, opens a line at each gap and moves the texts into it. Once the row is used up,
 * its lines are put into reading order and their shapes are read, in that order, since the shape
 * is taken from the ordered texts.
 */
#include "text_lines.h"

#include <algorithm>
#include <cmath>

#include "base/unicode.h"
#include "column_gaps.h"
#include "reading_direction.h"
#include "text_objects.h"

namespace orvan::pdf {

namespace {

// From left to right as it comes; into reading order when the line is read the other way.
void order_line(TextLine& line) {
    std::vector<PlacedText>& texts = line.texts;
    line.right_to_left = read_right_to_left(texts);
    if (!line.right_to_left) return;
    const auto reads_back = [](const PlacedText& text) { return text.right_to_left; };
    // Reversing the whole line also turns round the runs that read from left to right, so these
    // are turned back. With A, B and C read from the right, "A B 1 2 C" becomes "C 2 1 B A" and
    // then "C 1 2 B A".
    std::ranges::reverse(texts);
    for (auto first = texts.begin(); first != texts.end();) {
        const auto end = std::find_if(first, texts.end(), reads_back);
        std::reverse(first, end);
        first = end == texts.end() ? end : std::next(end);
    }
}

// "1.", "(b)", a bullet: it belongs to the text behind it.
bool is_item_mark(std::string_view text, LineContent content) {
    const std::string_view mark = trimmed(text);
    // Also catches an empty mark, for which back() below would be undefined.
    if (code_points(mark).size() <= 1) return true;
    const bool is_closed = mark.back() == '.' || mark.back() == ')';
    return mark.size() <= 6 && (is_closed || content == LineContent::Figure);
}

// Whether column gaps part what this one text draws.
bool draws_row(const PlacedText& text) {
    const std::vector<std::uint32_t>& stops = text.run.stops;
    if (stops.empty()) return false;
    const std::u32string first = code_points(text.run.text).substr(0, stops.front());
    // One stop behind an item mark, as after "1.", is just the indent of the item. A second stop,
    // or other text before the first, makes it a row.
    return stops.size() > 1 || !is_item_mark(utf8_of(first), content_of(first));
}

void cut_row(const TextRow& row, std::size_t index, const ColumnGaps& gaps,
             std::vector<TextLine>& lines) {
    const std::size_t first = lines.size();
    const PlacedText* last = nullptr;
    const auto is_new_column = [&](const PlacedText& text) {
        const double size = std::max(std::abs(last->run.size), std::abs(text.run.size));
        // The tests run from the strongest down: a very wide gap cuts even behind an item mark or
        // a currency sign, while the weaker ones below make exceptions for these.
        if (text.bounds.left - last->bounds.right > widest_gap * size) return true;
        if (gaps.is_between_sides(*last)) return true;
        // The sign of a currency stands close to its amount.
        if (gaps.begin_amounts(*last, text)) return last->content != LineContent::Mark;
        // An item mark can only be the first text of the row, alone in its line so far.
        const bool is_item = lines.size() == first + 1 && lines.back().texts.size() == 1 &&
                             is_item_mark(last->run.text, last->content);
        return !is_item && gaps.part(*last, text);
    };
    for (PlacedText* text : row.texts) {
        if (!last || is_new_column(*text))
            lines.push_back({.band = text->bounds, .size = text->run.size, .row = index});
        TextLine& line = lines.back();
        // Band, size and draws_row() have to be read before the text is moved away.
        line.band = united(line.band, text->bounds);
        line.size = std::max(line.size, text->run.size);
        line.holds_row |= draws_row(*text);
        line.texts.push_back(std::move(*text));
        // Points at the moved text, not at the emptied one in the row, and is set anew each time
        // because push_back may move the texts elsewhere.
        last = &line.texts.back();
    }
    for (std::size_t i = first; i < lines.size(); ++i) {
        TextLine& line = lines[i];
        order_line(line);
        line.shape = read_line_shape(line.texts, line.band, line.size, line.right_to_left);
    }
}

}  // namespace

Rect united(const Rect& a, const Rect& b) {
    return {std::min(a.left, b.left), std::min(a.bottom, b.bottom), std::max(a.right, b.right),
            std::max(a.top, b.top)};
}

bool read_right_to_left(const std::vector<PlacedText>& texts) {
    // Joins the words first, so that the line gets one direction as a whole instead of one for
    // each text.
    std::u32string words;
    for (const PlacedText& text : texts)
        words += code_points(text.run.text);
    return reads_right_to_left(words);
}

std::vector<TextLine> cut_into_lines(const std::vector<TextRow>& rows, const ColumnGaps& gaps) {
    std::vector<TextLine> lines;
    for (std::size_t i = 0; i < rows.size(); ++i)
        cut_row(rows[i], i, gaps, lines);
    return lines;
}

}  // namespace orvan::pdf

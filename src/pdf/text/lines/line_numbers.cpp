#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <optional>
#include <ranges>
#include <span>
#include <utility>

#include "base/unicode.h"
#include "pdf/text/grid/text_rows.h"
#include "pdf/text/paragraphs/paragraphs.h"

namespace orvan::pdf {

namespace {

struct Number {
    const PlacedText* text = nullptr;
    std::size_t row = 0;
    int value = 0;
};

// The longest run of numbers that grow evenly: lines may be counted by fives. A few numbers tell
// only of a page that begins with line 1.
std::vector<Number> longest_count(const std::vector<Number>& numbers) {
    constexpr std::size_t few = 8;
    std::vector<Number> longest, count;
    for (const Number& number : numbers) {
        const int step = count.empty() ? 0 : number.value - count.back().value;
        if (count.size() > 1 && step != count[1].value - count[0].value) count = {count.back()};
        if (step <= 0) count.clear();
        count.push_back(number);
        const bool is_known =
            step > 1 || count.size() >= few || std::cmp_equal(count[0].value, count[0].row + 1);
        if (is_known && count.size() > longest.size()) longest = count;
    }
    return longest;
}

// Rows of a table may be numbered as well: but their numbers have a heading, and each row has
// something to it. Lines are counted also where nothing is written, and many of them begin in the
// middle of a sentence.
bool are_of_lines(const std::vector<Number>& numbers, const std::vector<TextRow>& rows,
                  const std::vector<PlacedText>& all) {
    constexpr double margin_gap = 0.5;  // type sizes
    const auto end_of = [](const Number& number) { return number.text->room.right; };
    // Unlike the raised ones of notes and formulas, they stand apart.
    const double margin = end_of(std::ranges::max(numbers, {}, end_of)) +
                          margin_gap * std::abs(numbers[0].text->run.size);
    std::size_t going_on = 0, empty = 0;
    auto number = numbers.begin();
    for (std::size_t row = 0; row < rows.size(); ++row) {
        const bool is_counted = number != numbers.end() && number->row == row;
        const std::span texts = std::span(rows[row]).subspan(is_counted ? 1 : 0);
        if (!texts.empty() && all[texts.front()].room.left < margin) return false;
        if (!is_counted) continue;
        ++number;
        if (texts.empty()) {
            ++empty;
            continue;
        }
        going_on += u_islower(code_points(trimmed(all[texts.front()].run.text))[0]) != 0;
    }
    return empty >= 2 || 5 * going_on >= numbers.size();
}

}  // namespace

std::optional<int> line_number_in(const TextRun& run) {
    const std::string_view digits = trimmed(run.text);
    const bool is_number = digits.find_first_not_of("0123456789") == digits.npos;
    if (!is_number || digits.empty() || digits.size() > 4) return std::nullopt;
    return std::stoi(std::string(digits));
}

Paragraph take_line_numbers(std::vector<PlacedText>& texts) {
    std::vector<TextRoom> rooms;
    for (const PlacedText& text : texts)
        rooms.push_back({text.room, std::abs(text.run.size), rooms.size()});
    const std::vector<TextRow> rows = find_rows(std::move(rooms));
    std::vector<Number> outer;
    for (std::size_t row = 0; row < rows.size(); ++row) {
        const PlacedText& text = texts[rows[row].front()];
        if (const auto value = line_number_in(text.run)) outer.push_back({&text, row, *value});
    }
    if (outer.empty()) return {};
    // Only those in the margin.
    const auto begin_of = [](const Number& number) { return number.text->room.left; };
    const double margin = std::ranges::min(outer, {}, begin_of).text->room.right;
    std::erase_if(outer, [&](const Number& number) { return begin_of(number) >= margin; });
    std::vector<Number> numbers = longest_count(outer);
    if (numbers.empty() || !are_of_lines(numbers, rows, texts)) return {};
    Paragraph counted{.counts_lines = true};
    std::vector<PlacedText> rest;
    for (PlacedText& text : texts) {
        if (std::ranges::find(numbers, &text, &Number::text) == numbers.end()) {
            rest.push_back(std::move(text));
        } else {
            TextLine& line = counted.lines.emplace_back(TextLine{.band = text.room});
            line.texts.push_back(std::move(text));
            line.shape = read_line_shape(line.texts, line.band, false);
        }
    }
    std::ranges::sort(counted.lines, std::greater(),
                      [](const TextLine& l) { return l.band.bottom; });
    for (TextLine& line : counted.lines | std::views::drop(1))
        line.texts.front().run.text.insert(0, 1, '\n');
    texts = std::move(rest);
    return counted;
}

}  // namespace orvan::pdf

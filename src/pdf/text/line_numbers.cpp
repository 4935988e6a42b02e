#include <unicode/uchar.h>

#include <algorithm>
#include <functional>
#include <optional>
#include <utility>

#include "base/unicode.h"
#include "paragraphs.h"
#include "text_rows.h"

namespace orvan::pdf {

namespace {

std::optional<int> number_in(const PlacedText& text) {
    const std::string_view digits = trimmed(text.run.text);
    if (digits.empty() || digits.size() > 4) return std::nullopt;
    int number = 0;
    for (const char c : digits) {
        if (c < '0' || c > '9') return std::nullopt;
        number = number * 10 + (c - '0');
    }
    return number;
}

struct Number {
    const PlacedText* text = nullptr;
    std::size_t row = 0;
    int value = 0;
};

// Lines may be counted by fives. A single number tells only of a page that begins with line 1.
int step_of(const std::vector<Number>& numbers) {
    return numbers.size() == 1 ? numbers[0].value : numbers[1].value - numbers[0].value;
}

// The longest run of numbers that grow evenly.
std::vector<Number> longest_count(const std::vector<Number>& numbers) {
    std::vector<Number> longest, count;
    for (const Number& number : numbers) {
        const int step = count.empty() ? 0 : number.value - count.back().value;
        if (step <= 0 || (count.size() > 1 && step != step_of(count))) {
            const bool goes_on = step > 0;
            count.erase(count.begin(), count.end() - (goes_on ? 1 : 0));
        }
        count.push_back(number);
        const bool is_line = count.size() > 1 || std::cmp_equal(number.value, number.row + 1);
        if (is_line && count.size() > longest.size()) longest = count;
    }
    return longest;
}

// Rows of a table may be numbered as well, one by one: but other texts stand above their numbers,
// each has something to it, and most an amount. Lines are counted also where nothing is written,
// and many of them begin in the middle of a sentence.
bool are_of_lines(const std::vector<Number>& numbers, const std::vector<TextRow>& rows) {
    const auto step = static_cast<std::size_t>(step_of(numbers));
    const auto before = static_cast<std::size_t>(numbers.front().value - 1);
    const std::size_t first = numbers.front().row - std::min(numbers.front().row, before);
    const std::size_t end = std::min(numbers.back().row + step, rows.size());
    Rect margin = numbers[0].text->bounds;
    for (const Number& number : numbers)
        margin = united(margin, number.text->bounds);
    std::size_t going_on = 0, empty = 0, amounts = 0, inside = 0;
    auto number = numbers.begin();
    for (std::size_t row = first; row < end; ++row) {
        const PlacedText* own =
            number != numbers.end() && number->row == row ? number->text : nullptr;
        if (own) ++number;
        const PlacedText* begin = nullptr;
        bool has_amount = false;
        for (const PlacedText* text : rows[row].texts) {
            if (text == own) continue;
            if (!begin) begin = text;
            has_amount |= text->content == LineContent::Figure;
            inside += text->bounds.left < margin.right && text->bounds.right > margin.left;
        }
        amounts += has_amount;
        empty += begin == nullptr;
        const std::u32string words = begin ? code_points(trimmed(begin->run.text)) : U"";
        going_on += !words.empty() && u_isalpha(static_cast<UChar32>(words[0])) &&
                    !u_isupper(static_cast<UChar32>(words[0]));
    }
    const std::size_t count = end - first;
    const bool is_known = step > 1 || numbers.front().row == before;
    constexpr std::size_t fewest = 8;
    return (is_known || numbers.size() >= fewest) && inside == 0 && 2 * amounts < count &&
           (empty >= 2 || 5 * going_on >= count);
}

}  // namespace

std::vector<PlacedText> take_line_numbers(std::vector<PlacedText>& texts) {
    if (texts.empty()) return {};
    std::vector<PlacedText*> all;
    for (PlacedText& text : texts)
        all.push_back(&text);
    const std::vector<TextRow> rows = find_rows(all);
    std::vector<Number> best;
    for (const bool is_left : {true, false}) {
        std::vector<Number> outer;
        for (std::size_t row = 0; row < rows.size(); ++row) {
            const PlacedText* text = is_left ? rows[row].texts.front() : rows[row].texts.back();
            if (const auto value = number_in(*text)) outer.push_back({text, row, *value});
        }
        // Only those in the margin.
        const auto place = [](const Number& number) { return number.text->bounds; };
        const auto outermost = std::ranges::min_element(outer, {}, [&](const Number& number) {
            return is_left ? place(number).left : -place(number).right;
        });
        if (outermost == outer.end()) continue;
        std::erase_if(outer, [&, margin = place(*outermost)](const Number& number) {
            return place(number).left >= margin.right || place(number).right <= margin.left;
        });
        const std::vector<Number> count = longest_count(outer);
        if (count.size() > best.size() && are_of_lines(count, rows)) best = count;
    }
    std::vector<PlacedText> taken, rest;
    for (PlacedText& text : texts) {
        const bool is_taken = std::ranges::find(best, &text, &Number::text) != best.end();
        (is_taken ? taken : rest).push_back(std::move(text));
    }
    std::ranges::sort(taken, std::greater(), [](const PlacedText& t) { return t.bounds.bottom; });
    texts = std::move(rest);
    return taken;
}

Paragraph numbering(std::vector<PlacedText> numbers) {
    Paragraph paragraph;
    for (PlacedText& number : numbers) {
        TextLine& line = paragraph.lines.emplace_back();
        line.band = number.bounds;
        if (paragraph.lines.size() > 1) number.run.text.insert(0, 1, '\n');
        line.texts.push_back(std::move(number));
        line.shape = read_line_shape(line.texts, line.band, false);
        line.shape.content = LineContent::Mark;
    }
    return paragraph;
}

}  // namespace orvan::pdf

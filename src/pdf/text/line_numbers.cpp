/*
 * Takes the numbers that count lines out of a page's texts and makes a paragraph of them. Short
 * whole numbers near the left or right edge are put in order from top to bottom, and the longest
 * evenly growing run is kept. It must span enough of the page, and what stands beside it must look
 * like lines rather than rows of a table. Where a test fails, nothing is returned and the texts
 * stay as they were.
 */
#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>
#include <optional>

#include "base/unicode.h"
#include "paragraphs.h"

namespace orvan::pdf {

namespace {

std::optional<int> number_in(const PlacedText& text) {
    const std::string_view digits = trimmed(text.run.text);
    // With four digits at most, the value stays within 9999 and cannot overflow.
    if (digits.empty() || digits.size() > 4) return std::nullopt;
    int number = 0;
    for (const char c : digits) {
        if (c < '0' || c > '9') return std::nullopt;
        number = number * 10 + (c - '0');
    }
    return number;
}

// `text` is an index into the page's texts, so it holds only until these are replaced.
struct Number {
    std::size_t text = 0;
    int value = 0;
};

// The longest run of numbers that grow evenly.
std::vector<Number> longest_count(const std::vector<Number>& numbers) {
    std::vector<Number> longest;
    for (std::size_t first = 0; first + 1 < numbers.size();) {
        const int step = numbers[first + 1].value - numbers[first].value;
        std::size_t end = first + 1;
        while (end < numbers.size() && step > 0 &&
               numbers[end].value - numbers[end - 1].value == step)
            ++end;
        if (end - first > longest.size())
            longest.assign(numbers.begin() + static_cast<std::ptrdiff_t>(first),
                           numbers.begin() + static_cast<std::ptrdiff_t>(end));
        // The last number of a run may begin the next: 1, 2, 3, 7, 8, 9, 10 gives 1 to 3, then 3
        // and 7, then 7 to 10, which wins. The other bound moves on where a run has just one
        // number.
        first = std::max(end - 1, first + 1);
    }
    return longest;
}

// Rows of a table may be numbered as well: but each has something to it, and most an amount. Lines
// are counted also where nothing is written, and many of them begin in the middle of a sentence.
bool are_of_lines(const std::vector<Number>& numbers, bool are_left,
                  const std::vector<PlacedText>& texts) {
    std::size_t going_on = 0, empty = 0, amounts = 0;
    for (const Number& number : numbers) {
        const Rect& place = texts[number.text].bounds;
        const PlacedText* first = nullptr;
        bool has_amount = false;
        for (const PlacedText& text : texts) {
            const Rect& b = text.bounds;
            const bool is_beside = b.bottom < place.top && b.top > place.bottom &&
                                   (are_left ? b.left >= place.right : b.right <= place.left);
            if (!is_beside) continue;
            // The leftmost text begins the line, whichever margin the numbers are in.
            if (!first || b.left < first->bounds.left) first = &text;
            has_amount |= text.content == LineContent::Figure;
        }
        amounts += has_amount;
        empty += first == nullptr;
        if (!first) continue;
        // Letters of scripts without capitals count as going on too.
        const std::u32string words = code_points(trimmed(first->run.text));
        going_on += !words.empty() && u_isalpha(static_cast<UChar32>(words[0])) &&
                    !u_isupper(static_cast<UChar32>(words[0]));
    }
    // Of 25 numbers, at most 12 may have an amount beside them; and 5 lines must go on, unless two
    // numbers have nothing beside them.
    return 2 * amounts < numbers.size() && (empty >= 2 || 5 * going_on >= numbers.size());
}

}  // namespace

std::vector<PlacedText> take_line_numbers(std::vector<PlacedText>& texts) {
    constexpr std::size_t fewest = 8;
    constexpr double least_part = 0.5;  // of the page's text, from top to bottom
    std::vector<Number> numbers;
    for (std::size_t i = 0; i < texts.size(); ++i) {
        if (const auto value = number_in(texts[i])) numbers.push_back({i, *value});
    }
    if (numbers.size() < fewest) return {};
    Rect all = texts.front().bounds;
    for (const PlacedText& text : texts)
        all = united(all, text.bounds);
    // In the margin on either side.
    const double size = std::abs(texts[numbers[0].text].run.size);
    std::vector<Number> best;
    bool are_left = true;
    for (const bool is_left : {true, false}) {
        std::vector<Number> outer;
        for (const Number& number : numbers) {
            const Rect& place = texts[number.text].bounds;
            if (is_left ? place.left < all.left + 2 * size : place.right > all.right - 2 * size)
                outer.push_back(number);
        }
        // Y grows upwards, so the greatest bottom comes first.
        std::ranges::stable_sort(outer, std::greater(),
                                 [&](const Number& n) { return texts[n.text].bounds.bottom; });
        std::vector<Number> count = longest_count(outer);
        // On a tie the left margin stays, as it is tried first.
        if (count.size() <= best.size()) continue;
        best = std::move(count);
        are_left = is_left;
    }
    if (best.size() < fewest) return {};
    const double height =
        texts[best.front().text].bounds.top - texts[best.back().text].bounds.bottom;
    // Where the texts span 700 points, the count must span at least 350.
    if (height < least_part * all.height() || !are_of_lines(best, are_left, texts)) return {};
    std::vector<PlacedText> taken, rest;
    std::vector<bool> is_taken(texts.size());
    for (const Number& number : best) {
        is_taken[number.text] = true;
        // Leaves an emptied text behind, which is_taken keeps out of the rest. No test may fail
        // from here on.
        taken.push_back(std::move(texts[number.text]));
    }
    for (std::size_t i = 0; i < texts.size(); ++i) {
        if (!is_taken[i]) rest.push_back(std::move(texts[i]));
    }
    texts = std::move(rest);
    return taken;
}

Paragraph numbering(std::vector<PlacedText> numbers) {
    Paragraph paragraph;
    for (PlacedText& number : numbers) {
        TextLine& line = paragraph.lines.emplace_back();
        line.band = number.bounds;
        // The line is already in the paragraph, so only the first number gets no break.
        if (paragraph.lines.size() > 1) number.run.text.insert(0, 1, '\n');
        line.texts.push_back(std::move(number));
        line.shape = read_line_shape(line.texts, line.band, false);
        // Set last, as reading the shape replaces all of it.
        line.shape.content = LineContent::Mark;
    }
    return paragraph;
}

}  // namespace orvan::pdf

/*
 * Pairs each number in the margin with the old line at its height and, if the numbers keep in step
 * with those lines, answers how far the line in the same place from the top has moved.
 */
#include "line_counts.h"

#include <algorithm>
#include <functional>

#include "pdf/text/paragraphs/paragraphs.h"

namespace orvan::edit {

namespace {

// From the top down, one for all that stands side by side.
void join_rows(std::vector<double>& lines) {
    constexpr double same_line = 2;  // points
    std::ranges::sort(lines, std::greater());
    // Needs the falling order: with the lower line first, every difference would be negative and
    // all lines would become one. 700, 699 and 680 leave 700 and 680.
    const auto rest =
        std::ranges::unique(lines, [](double a, double b) { return a - b < same_line; });
    lines.erase(rest.begin(), rest.end());
}

}  // namespace

std::vector<double> follow_lines(const pdf::TextBlock& numbers, std::vector<double> old_lines,
                                 std::vector<double> lines) {
    join_rows(old_lines);
    join_rows(lines);
    std::vector<double> ways;
    std::optional<std::ptrdiff_t> offset;  // of a line's number from its place
    for (const pdf::LinePlace& place : numbers.place.lines) {
        const auto line = std::ranges::find_if(old_lines, [&](double baseline) {
            return pdf::are_on_one_line(baseline, place.baseline, place.size);
        });
        const std::optional<int> number = pdf::line_number_in(numbers.runs[place.first_run]);
        if (!number || line == old_lines.end()) return {};
        const std::ptrdiff_t index = line - old_lines.begin();
        // The first number sets the offset, the others have to agree. 5 and 10 at the indices 4
        // and 9 both give 1; 10 at index 8 would give 2 and end the search.
        if (offset.value_or(*number - index) != *number - index) return {};
        offset = *number - index;
        // Negative when the line went down; 0 when there are now too few lines.
        ways.push_back(index < std::ssize(lines) ? lines[index] - *line : 0);
    }
    return ways;
}

}  // namespace orvan::edit

#include "line_counts.h"

#include <algorithm>
#include <functional>

#include "pdf/text/paragraphs/paragraphs.h"

namespace orvan::edit {

namespace {

// Baselines from the top down, one for all that stands side by side.
using Lines = std::vector<double>;

void join_rows(Lines& lines) {
    constexpr double same_line = 2;  // points
    std::ranges::sort(lines, std::greater());
    const auto rest =
        std::ranges::unique(lines, [](double a, double b) { return a - b < same_line; });
    lines.erase(rest.begin(), rest.end());
}

// Which line each of the numbers counts. Empty when they count something else.
std::vector<std::size_t> counted_lines(const pdf::TextBlock& numbers, const Lines& lines) {
    std::vector<std::size_t> counted;
    std::optional<int> offset;  // of a line's number from its place
    for (std::size_t i = 0; i < numbers.place.lines.size(); ++i) {
        const pdf::LinePlace& place = numbers.place.lines[i];
        const auto line = std::ranges::find_if(lines, [&](double baseline) {
            return pdf::are_on_one_line(baseline, place.baseline, place.size);
        });
        const std::optional<int> number = pdf::line_number_in(numbers.runs[place.first_run]);
        if (!number || line == lines.end()) return {};
        const auto index = static_cast<int>(line - lines.begin());
        if (offset.value_or(*number - index) != *number - index) return {};
        offset = *number - index;
        counted.push_back(static_cast<std::size_t>(index));
    }
    return counted;
}

}  // namespace

void follow_lines(EditedPage& page, const std::vector<BlockChange>& changes) {
    const pdf::PageTextLayout& blocks = page.reading().blocks;
    const auto is_numbering = [](const pdf::TextBlock& block) {
        return block.place.kind == pdf::TextKind::Mark && block.place.direction == 0;
    };
    if (std::ranges::none_of(blocks, is_numbering)) return;
    Lines old_lines, lines;
    for (const pdf::TextBlock& block : blocks) {
        if (block.place.kind == pdf::TextKind::Mark || block.place.direction != 0) continue;
        const auto change = std::ranges::find_if(changes, [&](const BlockChange& one) {
            return page.read(page.text_id(one.old_block.pieces[0].text)).block == &block;
        });
        for (const pdf::LinePlace& line : block.place.lines) {
            old_lines.push_back(line.baseline);
            if (change == changes.end()) lines.push_back(line.baseline + page.way_of(line).y);
        }
        if (change == changes.end()) continue;
        for (const NewLine& line : change->lines)
            lines.push_back(line.baseline + page.way_of(block.place.lines[0]).y);
    }
    join_rows(old_lines);
    join_rows(lines);
    for (const pdf::TextBlock& numbers : blocks) {
        if (!is_numbering(numbers)) continue;
        const std::vector<std::size_t> counted = counted_lines(numbers, old_lines);
        for (std::size_t i = 0; i < counted.size(); ++i) {
            const std::size_t line = counted[i];
            if (line >= lines.size() || lines[line] == old_lines[line]) continue;
            const std::size_t text =
                page.text_with_id(numbers.object_ids[numbers.place.lines[i].first_run]);
            page.move_text(text, {0, lines[line] - old_lines[line]});
        }
    }
}

}  // namespace orvan::edit

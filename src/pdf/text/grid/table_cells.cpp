#include "table_cells.h"

#include <algorithm>
#include <numeric>
#include <set>
#include <utility>

#include "base/unicode.h"
#include "pdf/text/letters/reading_direction.h"

namespace orvan::pdf {

namespace {

struct Extent {
    double begin = 0;
    double end = 0;
};

// Rows and columns run through the middles of their shortest texts. Longer ones stand in as many as
// they reach over: not in those whose edge they only touch.
std::vector<TableSpan> span_lines(const std::vector<Extent>& extents) {
    std::vector<std::size_t> order(extents.size());
    std::iota(order.begin(), order.end(), std::size_t{0});
    std::ranges::stable_sort(order, {},
                             [&](std::size_t i) { return extents[i].end - extents[i].begin; });
    std::set<double> found;
    for (const std::size_t i : order) {
        const auto& [begin, end] = extents[i];
        const auto line = found.lower_bound(begin);
        if (line == found.end() || *line > end) found.insert((begin + end) / 2);
    }
    const std::vector<double> lines(found.begin(), found.end());
    std::vector<TableSpan> spans;
    for (const Extent& extent : extents) {
        const auto first = std::ranges::lower_bound(lines, extent.begin);
        const auto behind = std::ranges::upper_bound(lines, extent.end);
        spans.push_back({static_cast<std::uint32_t>(first - lines.begin()),
                         static_cast<std::uint32_t>(behind - lines.begin() - 1)});
    }
    return spans;
}

std::uint32_t count_of(const std::vector<TableSpan>& spans) {
    return std::ranges::max(spans, {}, &TableSpan::last).last + 1;
}

// Short words and figures may stand at different sides of one column. Only what stands side by side
// in some row is in two.
void join_columns(const std::vector<TableSpan>& rows, std::vector<TableSpan>& columns) {
    std::vector<std::vector<std::uint32_t>> ends(count_of(rows));
    for (std::size_t i = 0; i < rows.size(); ++i) {
        for (std::uint32_t row = rows[i].first; row <= rows[i].last; ++row)
            ends[row].push_back(columns[i].last + 1);
    }
    for (std::vector<std::uint32_t>& row : ends)
        std::ranges::sort(row);
    // For each column that something begins in: where the nearest text before it ends.
    std::vector<std::uint32_t> nearest(count_of(columns), 0);
    for (std::size_t i = 0; i < rows.size(); ++i) {
        std::uint32_t& end = nearest[columns[i].first];
        for (std::uint32_t row = rows[i].first; row <= rows[i].last; ++row) {
            const auto next = std::ranges::upper_bound(ends[row], columns[i].first);
            if (next != ends[row].begin()) end = std::max(end, *std::prev(next));
        }
    }
    std::vector<std::uint32_t> joined;
    std::uint32_t begin = 0, end = 0, number = 0;
    for (std::uint32_t column = 0; column < nearest.size(); ++column) {
        end = std::max(end, nearest[column]);
        if (end > begin) {
            begin = column;
            ++number;
        }
        joined.push_back(number);
    }
    for (TableSpan& span : columns)
        span = {joined[span.first], joined[span.last]};
}

// Of texts that follow each other with no running text between them.
class Arrangement {
  public:
    void add(const TextBlock& block, std::size_t index) {
        const TextPlace& place = block.place;
        const auto [left, right] = edges_of(place.lines).turned(block.right_to_left);
        across_.push_back({left, right});
        const LinePlace& first = place.lines.front();
        const double top = -first.baseline - 0.5 * first.size;
        down_.push_back({top, std::max<double>(top, -place.lines.back().baseline)});
        indices_.push_back(index);
        for (const TextRun& run : block.runs)
            words_ += code_points(run.text);
    }

    // Counts on from the rows and columns that there are already.
    void tell(TableSpan& counted, std::vector<std::optional<TableCell>>& cells) {
        if (indices_.size() < 2) return;
        const std::vector<TableSpan> rows = span_lines(down_);
        std::vector<TableSpan> columns = span_lines(across_);
        join_columns(rows, columns);
        const std::uint32_t last = count_of(columns) - 1;
        const bool right_to_left = reads_right_to_left(words_);
        auto& [row, column] = counted;
        for (std::size_t i = 0; i < indices_.size(); ++i) {
            const TableSpan& own = columns[i];
            const TableSpan read =
                right_to_left ? TableSpan{last - own.last, last - own.first} : own;
            cells[indices_[i]] = TableCell{{row + rows[i].first, row + rows[i].last},
                                           {column + read.first, column + read.last}};
        }
        row += count_of(rows);
        column += last + 1;
    }

  private:
    std::vector<Extent> across_;
    std::vector<Extent> down_;
    std::vector<std::size_t> indices_;
    std::u32string words_;
};

bool may_be_cell(const TextPlace& place) {
    return place.kind == TextKind::Cell || place.kind == TextKind::Label ||
           place.kind == TextKind::Entry;
}

}  // namespace

std::vector<std::optional<TableCell>> find_table_cells(const PageTextLayout& layout) {
    std::vector<std::optional<TableCell>> cells(layout.size());
    TableSpan counted;
    Arrangement arrangement;
    std::uint16_t direction = 0;
    const auto end = [&] { std::exchange(arrangement, {}).tell(counted, cells); };
    for (std::size_t i = 0; i < layout.size(); ++i) {
        const TextPlace& place = layout[i].place;
        if (holds_sentences(place.kind) || place.direction != direction) end();
        direction = place.direction;
        if (may_be_cell(place)) arrangement.add(layout[i], i);
    }
    end();
    return cells;
}

}  // namespace orvan::pdf

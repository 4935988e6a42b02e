/*
 * Gives the cells, labels and entries of a page their rows and columns in tables that are told
 * from where the texts stand. Blocks are sorted by direction first, and texts of different
 * directions never share a row. Within one direction the rows are found for all cells at once;
 * sentences with nothing beside them then cut the cells into tables, and each table finds its
 * columns from its own texts. Row and column numbers count on from table to table, so a column
 * number belongs to one table only.
 */
#include "table_cells.h"

#include <algorithm>
#include <limits>
#include <map>
#include <numeric>
#include <set>

#include "base/unicode.h"
#include "reading_direction.h"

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
    // Shortest first, so that a heading over two columns finds their lines there already and adds
    // none. With 0 to 10, 20 to 30 and 0 to 30, the lines are 5 and 25, and the spans 0 to 0, 1 to
    // 1 and 0 to 1.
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
    // By now a line runs through each extent, so the last index is never before the first and the
    // subtraction of 1 can't wrap.
    for (const Extent& extent : extents) {
        const auto first = std::ranges::lower_bound(lines, extent.begin);
        const auto behind = std::ranges::upper_bound(lines, extent.end);
        spans.push_back({static_cast<std::uint32_t>(first - lines.begin()),
                         static_cast<std::uint32_t>(behind - lines.begin() - 1)});
    }
    return spans;
}

// Spans must not be empty, as there is no greatest one among none.
std::uint32_t count_of(const std::vector<TableSpan>& spans) {
    return std::ranges::max(spans, {}, &TableSpan::last).last + 1;
}

// Short words and figures may stand at different sides of one column. Only what stands side by side
// in some row is in two.
void join_columns(const std::vector<TableSpan>& rows, std::vector<TableSpan>& columns) {
    // By row, the column behind the last one of each text, sorted for the search below.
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
            // A text's own end lies behind its first column, so this finds only texts that are
            // over before it begins.
            const auto next = std::ranges::upper_bound(ends[row], columns[i].first);
            if (next != ends[row].begin()) end = std::max(end, *std::prev(next));
        }
    }
    std::vector<std::uint32_t> joined;
    std::uint32_t begin = 0, end = 0, number = 0;
    // A new column begins only where some text has a neighbour that ends after the current one
    // began. If one row has texts in 0 and 2 and another in 1 and 2, nearest is 0, 0, 2: columns 0
    // and 1 become one, and 2 becomes the second.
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

bool may_be_cell(const TextPlace& place) {
    return place.kind == TextKind::Cell || place.kind == TextKind::Label ||
           place.kind == TextKind::Entry;
}

// Baselines grow upwards, so they are negated to make extents run down the page. With baselines
// 700 and 688 and size 10, it is -705 to -688.
Extent height_of(const TextPlace& place) {
    const LinePlace& first = place.lines.front();
    const double top = -first.baseline - 0.5 * first.size;
    return {top, std::max<double>(top, -place.lines.back().baseline)};
}

// Where running text has nothing beside it, a table ends: the places from the top down.
std::vector<double> ends_of_tables(const std::vector<const TextPlace*>& texts,
                                   std::vector<Extent> cells) {
    std::ranges::sort(cells, {}, &Extent::begin);
    double reach = -std::numeric_limits<double>::infinity();
    // Each end becomes the furthest of all cells that begin no lower, so that one look at the last
    // cell beginning above a text's bottom tells whether any reaches it.
    for (Extent& cell : cells)
        reach = cell.end = std::max(cell.end, reach);
    std::vector<double> ends;
    for (const TextPlace* text : texts) {
        const auto [top, bottom] = height_of(*text);
        const auto below = std::ranges::upper_bound(cells, bottom, {}, &Extent::begin);
        if (below == cells.begin() || std::prev(below)->end < top) ends.push_back(top);
    }
    std::ranges::sort(ends);
    return ends;
}

// What stands between two ends.
class Table {
  public:
    void add(const TextBlock& block, std::size_t index, TableSpan rows) {
        // Brings blocks that are read either way onto one axis before their columns are compared.
        const auto [left, right] = edges_of(block.place.lines).turned(block.right_to_left);
        across_.push_back({left, right});
        rows_.push_back(rows);
        indices_.push_back(index);
        for (const TextRun& run : block.runs)
            words_ += code_points(run.text);
    }

    // Counts on from the rows and columns that there are already. Answers how many columns it has.
    std::uint32_t tell(std::uint32_t row, std::uint32_t column,
                       std::vector<std::optional<TableCell>>& cells) const {
        std::vector<TableSpan> columns = span_lines(across_);
        join_columns(rows_, columns);
        const std::uint32_t last = count_of(columns) - 1;
        const bool right_to_left = reads_right_to_left(words_);
        // Columns were counted from the left. Where the words of the whole table read from the
        // right they are mirrored: with last 3, the span 0 to 1 becomes 2 to 3.
        for (std::size_t i = 0; i < indices_.size(); ++i) {
            const TableSpan& own = columns[i];
            const TableSpan read =
                right_to_left ? TableSpan{last - own.last, last - own.first} : own;
            cells[indices_[i]] = TableCell{{row + rows_[i].first, row + rows_[i].last},
                                           {column + read.first, column + read.last}};
        }
        return last + 1;
    }

  private:
    std::vector<Extent> across_;
    std::vector<TableSpan> rows_;
    std::vector<std::size_t> indices_;
    std::u32string words_;
};

}  // namespace

// The answer has one entry for each block, in the order of the layout, and stays empty for what
// can't be a cell. A label that stands alone still gets one, in a table of its own.
std::vector<std::optional<TableCell>> find_table_cells(const PageTextLayout& layout) {
    struct Texts {
        std::vector<std::size_t> cells;
        std::vector<Extent> heights;  // of these
        std::vector<const TextPlace*> running;
    };
    std::map<std::uint16_t, Texts> by_direction;
    for (std::size_t i = 0; i < layout.size(); ++i) {
        const TextPlace& place = layout[i].place;
        Texts& texts = by_direction[place.direction];
        if (holds_sentences(place.kind)) texts.running.push_back(&place);
        if (!may_be_cell(place)) continue;
        texts.cells.push_back(i);
        texts.heights.push_back(height_of(place));
    }
    std::vector<std::optional<TableCell>> found(layout.size());
    std::uint32_t row_count = 0, column_count = 0;
    for (const auto& [direction, texts] : by_direction) {
        if (texts.cells.empty()) continue;
        const std::vector<TableSpan> rows = span_lines(texts.heights);
        const std::vector<double> ends = ends_of_tables(texts.running, texts.heights);
        std::map<std::ptrdiff_t, Table> tables;
        for (std::size_t i = 0; i < rows.size(); ++i) {
            // The number of ends above a cell names its table. Numbers may be skipped where
            // several sentences follow each other, which is why the tables are in a map; it also
            // keeps them from the top down.
            const auto end = std::ranges::lower_bound(ends, texts.heights[i].begin);
            tables[end - ends.begin()].add(layout[texts.cells[i]], texts.cells[i], rows[i]);
        }
        for (const auto& [place, table] : tables)
            column_count += table.tell(row_count, column_count, found);
        // Once for a direction, not for each table: the rows were numbered through all of its
        // tables together.
        row_count += count_of(rows);
    }
    return found;
}

}  // namespace orvan::pdf

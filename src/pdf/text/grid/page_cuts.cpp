#include "page_cuts.h"

#include <algorithm>
#include <cmath>
#include <iterator>

#include "drawn_shapes.h"

namespace orvan::pdf {

namespace {

using Along = PageCut::Along;

// Columns stand apart; the lines of one column need not.
constexpr double narrowest_gutter = 3;

// Between the lines of one cell, in type sizes.
constexpr double widest_leading = 1.2;

// What parts the pieces: tables that stand side by side, the cells of one table, or the texts
// themselves.
enum class Parts { Tables, Cells, Texts };

Parts parts_of(const PagePieces& pieces) {
    const auto differ = [&](auto member) {
        return std::ranges::any_of(pieces, [&](const PagePiece& piece) {
            return piece.*member != pieces.front().*member;
        });
    };
    if (differ(&PagePiece::table)) return Parts::Tables;
    return differ(&PagePiece::cell) ? Parts::Cells : Parts::Texts;
}

// Side by side, columns of running text have long pieces, cells of a table short ones. What stands
// beside a table is told by itself.
bool are_short(const PagePieces& pieces, Parts parts) {
    std::size_t lines = 0, count = 0;
    for (const PagePiece& piece : pieces) {
        if (parts == Parts::Tables && piece.table) continue;
        lines += piece.lines;
        ++count;
    }
    return lines <= 2 * count;
}

// That the piece takes up among the others. Lines between two cells belong to neither.
Rect room_of(const PagePiece& piece, Parts parts) {
    const std::optional<Rect>& drawn =
        parts == Parts::Tables && piece.table ? piece.table : piece.cell;
    if (parts == Parts::Texts || !drawn) return piece.bounds;
    return {drawn->left + thickest_rule, drawn->bottom + thickest_rule,
            drawn->right - thickest_rule, drawn->top - thickest_rule};
}

// Cuts wherever a straight line passes between the pieces.
std::vector<PagePieces> cut(const PagePieces& pieces, Along along, Parts by) {
    struct Extent {
        double begin = 0;  // both grow in the direction in which the parts are read
        double end = 0;
        const PagePiece* piece = nullptr;
    };
    std::vector<Extent> extents;
    for (const PagePiece& piece : pieces) {
        const Rect room = room_of(piece, by);
        extents.push_back(along == Along::Columns ? Extent{room.left, room.right, &piece}
                                                  : Extent{-room.top, -room.bottom, &piece});
    }
    std::ranges::stable_sort(extents, {}, &Extent::begin);
    const double narrowest = along == Along::Columns ? narrowest_gutter : 0;
    std::vector<PagePieces> parts;
    double reach = 0;
    for (const auto& [begin, end, piece] : extents) {
        if (parts.empty() || begin - reach >= narrowest) {
            parts.emplace_back();
            reach = end;
        }
        reach = std::max(reach, end);
        parts.back().push_back(*piece);
    }
    return parts;
}

// Rows above each other that one gutter goes through belong together: columns whose pieces
// happen to end at the same height.
std::vector<PagePieces> join_columns(std::vector<PagePieces> rows, Parts parts) {
    std::vector<PagePieces> joined;
    for (PagePieces& row : rows) {
        if (!joined.empty()) {
            PagePieces both = joined.back();
            both.insert(both.end(), row.begin(), row.end());
            if (cut(both, Along::Columns, parts).size() > 1) {
                joined.back() = std::move(both);
                continue;
            }
        }
        joined.push_back(std::move(row));
    }
    return joined;
}

// Whether a row has nothing but further lines of a cell above it.
bool is_rest(const PagePieces& row, const PagePieces& below, const PagePieces* next,
             bool right_to_left) {
    if (cut(below, Along::Columns, Parts::Texts).size() > 1) return false;
    const Rect own = around(below);
    PagePieces above;  // in its column
    bool is_first = true;
    for (const PagePiece& piece : row) {
        const Rect& other = piece.bounds;
        if (other.left < own.right && other.right > own.left) above.push_back(piece);
        is_first &= right_to_left ? other.left < own.right : other.right > own.left;
    }
    if (is_first || above.empty() || below.front().cell != above.back().cell) return false;
    const double size = below.front().size;
    const double gap = around(above).bottom - own.top;
    const double next_gap = next ? own.bottom - around(*next).top : INFINITY;
    return gap <= std::min(next_gap + 0.1 * size, widest_leading * size);
}

// A row of a table begins with its first cell. What has nothing but further lines of another
// one is the rest of the row above it.
std::vector<PagePieces> join_rests(std::vector<PagePieces> rows, bool right_to_left) {
    std::vector<PagePieces> joined;
    for (std::size_t i = 0; i < rows.size(); ++i) {
        const PagePieces* next = i + 1 < rows.size() ? &rows[i + 1] : nullptr;
        if (!joined.empty() && is_rest(joined.back(), rows[i], next, right_to_left)) {
            std::ranges::move(rows[i], std::back_inserter(joined.back()));
        } else {
            joined.push_back(std::move(rows[i]));
        }
    }
    return joined;
}

double first_baseline(const PagePiece& piece) {
    return piece.bounds.top - 0.5 * piece.size;
}

// Whether what stands side by side ends at different heights.
bool has_shorter_side(const PagePieces& row) {
    const Rect& first = row.front().bounds;
    double own = INFINITY, others = INFINITY;
    for (const PagePiece& piece : row) {
        const bool is_below = piece.bounds.left < first.right && piece.bounds.right > first.left;
        double& end = is_below ? own : others;
        end = std::min(end, piece.bounds.bottom);
    }
    return !are_on_one_line(own, others, row.front().size);
}

}  // namespace

Rect around(const PagePieces& pieces) {
    Rect room = pieces.front().bounds;
    for (const PagePiece& piece : pieces)
        room = united(room, piece.bounds);
    return room;
}

PagePiece piece_of(std::span<const LinePlace> lines, bool right_to_left,
                   const std::optional<Rect>& cell, std::size_t index) {
    const auto [left, right] = edges_of(lines).turned(right_to_left);
    const LinePlace& first = lines.front();
    const double top = first.baseline + 0.5 * first.size;
    const double bottom = std::min<double>(top, lines.back().baseline);
    return {{left, bottom, right, top}, first.size, lines.size(), index, cell};
}

std::vector<PagePieces> parallel_rows(const PagePieces& pieces) {
    constexpr std::size_t fewest = 3;  // two may begin together by chance
    std::vector<PagePieces> rows = cut(pieces, Along::Rows, Parts::Texts);
    bool keep_step = are_short(pieces, Parts::Texts);
    std::size_t count = 0;
    for (const PagePieces& row : rows) {
        if (row.size() == 1) continue;  // a heading or a date
        if (std::abs(first_baseline(row[0]) - first_baseline(row[1])) >= 1) return {};
        keep_step |= &row != &rows.back() && has_shorter_side(row);
        ++count;
    }
    return keep_step && count >= fewest ? rows : std::vector<PagePieces>();
}

PageCut cut_page(const PagePieces& pieces, bool right_to_left) {
    const Parts parts = parts_of(pieces);
    std::vector<PagePieces> columns = cut(pieces, Along::Columns, parts);
    std::vector<PagePieces> rows = cut(pieces, Along::Rows, parts);
    if (columns.size() == 1) return {Along::Rows, join_columns(std::move(rows), parts)};
    const auto is_in_cell = [](const PagePiece& piece) { return piece.cell.has_value(); };
    const bool has_cells_only = parts != Parts::Texts && std::ranges::all_of(pieces, is_in_cell);
    if (has_cells_only || are_short(pieces, parts)) {
        // Where no lines part the rows of a table, its texts do.
        if (parts == Parts::Cells && rows.size() == 1)
            rows = cut(pieces, Along::Rows, Parts::Texts);
        if (parts != Parts::Tables) rows = join_rests(std::move(rows), right_to_left);
        if (rows.size() > 1) return {Along::Rows, std::move(rows)};
    }
    if (right_to_left) std::ranges::reverse(columns);
    return {Along::Columns, std::move(columns)};
}

void find_tables(PagePieces& pieces) {
    std::vector<Rect> cells;
    for (const PagePiece& piece : pieces) {
        if (piece.cell) cells.push_back(*piece.cell);
    }
    for (const Rect& table : joined_areas(cells, thickest_rule)) {
        const bool has_others_beside = std::ranges::any_of(pieces, [&](const PagePiece& piece) {
            const Rect shared = table.intersected(piece.cell.value_or(piece.bounds));
            const bool is_label = !piece.cell && are_short({piece}, Parts::Texts);
            return shared.width() < 0 && shared.height() > 0 && !is_label;
        });
        if (!has_others_beside) continue;
        for (PagePiece& piece : pieces) {
            if (piece.cell && piece.cell->intersected(table) == *piece.cell) piece.table = table;
        }
    }
}

}  // namespace orvan::pdf

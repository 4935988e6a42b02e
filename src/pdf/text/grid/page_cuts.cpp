#include "page_cuts.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <iterator>

#include "drawn_shapes.h"
#include "pdf/text/lines/line_shape.h"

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

// Whether a line of one stands beside a line of the other, or beside the middle of all its lines.
bool share_line(const PagePiece& a, const PagePiece& b) {
    const PagePiece& shorter = a.lines < b.lines ? a : b;
    const PagePiece& longer = a.lines < b.lines ? b : a;
    const double lines = static_cast<double>(longer.lines - 1);
    const double step = (first_baseline(longer) - longer.bounds.bottom) / std::max(2 * lines, 1.0);
    const double depth = first_baseline(longer) - first_baseline(shorter);
    const double steps = step > 0 ? std::round(depth / step) : 0;
    const bool is_between_lines = std::fmod(steps, 2) != 0 && steps != lines;
    // They stand by their baselines or by their upper edges. Lines of two columns come nearly as
    // near to each other by chance.
    const double off = depth - steps * step;
    const double off_at_top = off + height_of_type * (longer.size - shorter.size);
    const double nearest = off * off_at_top < 0 ? 0 : std::min(std::abs(off), std::abs(off_at_top));
    return !is_between_lines && nearest < same_line / 2 * std::max(a.size, b.size);
}

// What two texts side by side tell: 1 when they can stand in one row, -1 when they are parts of
// columns. Running text may begin beside other text by chance, and tells nothing then.
int vote_for_row(const PagePiece& a, const PagePiece& b) {
    // Where a table has no rule at its side, its first column seems to stand beside it.
    const auto is_beside_table = [](const PagePiece& piece, const PagePiece& cell) {
        return cell.table && (piece.table || piece.lines > 1);
    };
    if (is_beside_table(a, b) || is_beside_table(b, a) || !share_line(a, b)) return -1;
    const bool end_together = a.lines == b.lines && !is_long_line(a.bounds.width(), a.size) &&
                              are_on_one_line(a.bounds.bottom, b.bounds.bottom, a.size);
    return std::min(a.lines, b.lines) == 1 || end_together ? 1 : 0;
}

// Whether what stands side by side are rows, of a table or a form: short texts on a line with each
// other. Columns are cut without regard to what is beside them.
bool stand_in_rows(PagePieces pieces) {
    const auto top_of = [](const PagePiece& piece) {
        return first_baseline(piece) + height_of_type * piece.size;
    };
    std::ranges::sort(pieces, std::greater(), top_of);
    std::vector<std::optional<int>> votes(pieces.size());
    for (std::size_t i = 0; i < pieces.size(); ++i) {
        const PagePiece& piece = pieces[i];
        const double bottom = piece.bounds.bottom - depth_of_type * piece.size;
        for (std::size_t j = i + 1; j < pieces.size() && top_of(pieces[j]) > bottom; ++j) {
            const PagePiece& other = pieces[j];
            const bool are_of_one_table = piece.table && piece.table == other.table;
            if (are_of_one_table || piece.bounds.intersected(other.bounds).width() > 0) continue;
            for (const std::size_t own : {i, j})
                votes[own] = votes[own].value_or(0) + vote_for_row(piece, other);
        }
    }
    std::size_t lines = 0, in_rows = 0;
    for (std::size_t i = 0; i < pieces.size(); ++i) {
        if (votes[i]) lines += pieces[i].lines;
        if (votes[i] > 0) in_rows += pieces[i].lines;
    }
    return 2 * in_rows >= lines;
}

// Whether people read the parts one after the other.
bool follow_each_other(const std::vector<PagePieces>& parts) {
    std::size_t last = 0;
    for (const PagePieces& part : parts) {
        const auto [first, end] = std::ranges::minmax(part, {}, &PagePiece::order);
        if (&part != &parts.front() && first.order <= last) return false;
        last = end.order;
    }
    return true;
}

// Whether nearly every line has another one beside it, as names have and what is said of each.
bool are_paired(const PagePieces& pieces) {
    std::size_t lines = 0, paired = 0;
    for (const PagePiece& piece : pieces) {
        lines += piece.lines;
        paired += std::ranges::any_of(pieces, [&](const PagePiece& other) {
            return std::abs(first_baseline(piece) - first_baseline(other)) < 1 &&
                   (other.bounds.left > piece.bounds.right ||
                    other.bounds.right < piece.bounds.left);
        });
    }
    return 5 * paired > 4 * lines;
}

// Whether the order in which people read the pieces, once it is known, tells that these are
// columns.
bool are_read_by_columns(PagePieces pieces, Parts parts, bool right_to_left) {
    std::ranges::stable_sort(pieces, {}, &PagePiece::order);
    PagePieces texts;
    for (const PagePiece& piece : pieces) {
        if (texts.empty() || texts.back().order != piece.order) texts.push_back(piece);
        texts.back().bounds = united(texts.back().bounds, piece.bounds);
    }
    std::vector<PagePieces> columns = cut(texts, Along::Columns, parts);
    // One text beside several others may be a cell of their row.
    if (std::ranges::any_of(columns, [](const auto& column) { return column.size() == 1; }))
        return false;
    if (right_to_left) std::ranges::reverse(columns);
    const std::vector<PagePieces> rows = cut(texts, Along::Rows, Parts::Texts);
    return follow_each_other(columns) && (rows.size() == 1 || !follow_each_other(rows)) &&
           !are_paired(pieces);
}

// Joins columns next to each other that belong together.
std::vector<PagePieces> join_neighbours(
    const std::vector<PagePieces>& columns,
    const std::function<bool(const PagePieces& before, const PagePieces& column)>& are_one) {
    std::vector<PagePieces> joined;
    for (std::size_t i = 0; i < columns.size(); ++i) {
        if (i == 0 || !are_one(columns[i - 1], columns[i])) joined.emplace_back();
        std::ranges::copy(columns[i], std::back_inserter(joined.back()));
    }
    return joined;
}

// Makes one of the columns of a table: running text may stand beside it.
std::vector<PagePieces> join_tables(const std::vector<PagePieces>& columns, Parts parts,
                                    bool right_to_left, bool are_rows) {
    return join_neighbours(columns, [&](const PagePieces& before, const PagePieces& column) {
        PagePieces both = before;
        both.insert(both.end(), column.begin(), column.end());
        return !are_read_by_columns(both, parts, right_to_left) &&
               (are_rows || stand_in_rows(both));
    });
}

// Whether most of a column, as far as others stand beside it, is running text with several of them
// beside one paragraph.
bool is_text_beside(const PagePieces& column, const PagePieces& others) {
    std::size_t lines = 0, in_text = 0;
    for (const PagePiece& piece : column) {
        double highest_end = -unlimited, lowest_begin = unlimited;
        for (const auto& [other, size, count, index, cell, table, order] : others) {
            if (other.bottom > piece.bounds.top || other.top < piece.bounds.bottom) continue;
            highest_end = std::max(highest_end, other.bottom);
            lowest_begin = std::min(lowest_begin, other.top);
        }
        if (highest_end > -unlimited) lines += piece.lines;
        if (highest_end > lowest_begin && is_long_line(piece.bounds.width(), piece.size))
            in_text += piece.lines;
    }
    return lines > 0 && 2 * in_text >= lines;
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

// Whether the pieces stand side by side, and the first ones in one line.
bool begin_together(const PagePieces& pieces, Parts parts) {
    std::vector<double> begins;
    for (const PagePieces& column : cut(pieces, Along::Columns, parts)) {
        begins.push_back(-unlimited);
        for (const PagePiece& piece : column)
            begins.back() = std::max(begins.back(), first_baseline(piece));
    }
    const auto [lowest, highest] = std::ranges::minmax(begins);
    return begins.size() > 1 && highest - lowest < 1;
}

// A title may be short enough to stand above one column only. It belongs to all of them when they
// begin together below it.
bool is_title_of(const PagePieces& row, const PagePieces& below, Parts parts) {
    return row.size() == 1 && begin_together(below, parts);
}

// Rows above each other that one gutter goes through belong together: columns whose pieces
// happen to end at the same height.
std::vector<PagePieces> join_columns(std::vector<PagePieces> rows, Parts parts) {
    std::vector<PagePieces> joined;
    for (PagePieces& row : rows) {
        if (!joined.empty() && !is_title_of(joined.back(), row, parts)) {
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

// Columns stay whole, up to a title.
std::vector<PagePieces> below_title(const std::vector<PagePieces>& rows, Parts parts) {
    for (std::size_t first = 0; first + 1 < rows.size() && rows[first].size() == 1; ++first) {
        PagePieces rest;
        for (std::size_t row = first + 1; row < rows.size(); ++row)
            rest.insert(rest.end(), rows[row].begin(), rows[row].end());
        if (!is_title_of(rows[first], rest, parts)) continue;
        std::vector<PagePieces> found(rows.begin(),
                                      rows.begin() + static_cast<std::ptrdiff_t>(first) + 1);
        found.push_back(std::move(rest));
        return found;
    }
    return {};
}

// A cell that reaches over several rows belongs to the first of them.
std::vector<PagePieces> rows_of_cells(PagePieces pieces) {
    const auto top_of = [](const PagePiece& piece) {
        return piece.cell ? piece.cell->top : piece.bounds.top;
    };
    std::ranges::stable_sort(pieces, std::greater(), top_of);
    std::vector<PagePieces> rows;
    double top = unlimited;
    for (PagePiece& piece : pieces) {
        if (rows.empty() || (piece.cell && top_of(piece) < top - 2 * thickest_rule)) {
            rows.emplace_back();
            top = top_of(piece);
        }
        rows.back().push_back(std::move(piece));
    }
    return rows;
}

PageCut cut_page(const PagePieces& pieces, Parts parts, bool right_to_left) {
    std::vector<PagePieces> columns = cut(pieces, Along::Columns, parts);
    std::vector<PagePieces> rows =
        parts == Parts::Cells ? rows_of_cells(pieces) : cut(pieces, Along::Rows, parts);
    std::vector<PagePieces> tables;
    if (parts != Parts::Cells)
        tables = join_tables(columns, parts, right_to_left, stand_in_rows(pieces));
    const bool are_rows = tables.size() < 2;
    // Texts may stand in the rows of the table beside them, and a cell may hold several.
    const bool holds_rows = parts == Parts::Tables ? are_rows : columns.size() < pieces.size();
    if (rows.size() == 1 && holds_rows && parts != Parts::Texts) {
        return cut_page(pieces, parts == Parts::Tables ? Parts::Cells : Parts::Texts,
                        right_to_left);
    }
    if (columns.size() == 1) {
        rows = join_columns(std::move(rows), parts);
    } else if (!are_rows) {
        rows = below_title(rows, parts);
    } else if (parts == Parts::Texts) {
        rows = join_rests(std::move(rows), right_to_left);
    }
    if (rows.size() > 1 || columns.size() == 1) return {Along::Rows, std::move(rows)};
    if (!are_rows) columns = std::move(tables);
    if (right_to_left) std::ranges::reverse(columns);
    return {Along::Columns, std::move(columns)};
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

std::vector<PagePieces> text_beside_tables(const PagePieces& pieces, bool right_to_left) {
    if (parts_of(pieces) != Parts::Texts) return {pieces};
    std::vector<PagePieces> columns =
        join_neighbours(cut(pieces, Along::Columns, Parts::Texts),
                        [](const PagePieces& before, const PagePieces& column) {
                            return is_text_beside(before, column) == is_text_beside(column, before);
                        });
    for (PagePieces& column : columns)
        std::ranges::sort(column, {}, &PagePiece::index);
    if (right_to_left) std::ranges::reverse(columns);
    return columns;
}

std::vector<PagePieces> parallel_rows(const PagePieces& pieces, bool right_to_left) {
    constexpr std::size_t fewest = 3;  // two may begin together by chance
    if (parts_of(pieces) != Parts::Texts ||
        are_read_by_columns(pieces, Parts::Texts, right_to_left))
        return {};
    std::vector<PagePieces> rows =
        join_rests(cut(pieces, Along::Rows, Parts::Texts), right_to_left);
    bool waits = false;
    std::size_t count = 0;
    for (const PagePieces& row : rows) {
        if (row.size() == 1) continue;  // a heading or a date
        if (!begin_together(row, Parts::Texts)) return {};
        waits |= &row != &rows.back() && has_shorter_side(row);
        ++count;
    }
    const bool are_rows =
        count > 0 && rows.size() > 1 && ((waits && count >= fewest) || stand_in_rows(pieces));
    return are_rows ? rows : std::vector<PagePieces>();
}

std::vector<PagePieces> cut_into_bands(const PagePieces& pieces) {
    constexpr double least_white = 1.5;  // type sizes
    const Parts parts = parts_of(pieces);
    const auto is_text = [](const PagePiece& piece) { return piece.lines > 1; };
    std::vector<PagePieces> bands;
    for (const PagePieces& row : cut(pieces, Along::Rows, parts)) {
        const double size = std::ranges::max(row, {}, &PagePiece::size).size;
        const bool begins_band =
            bands.empty() || (begin_together(row, parts) && std::ranges::none_of(row, is_text) &&
                              around(bands.back()).bottom - around(row).top > least_white * size);
        if (begins_band) bands.emplace_back();
        std::ranges::copy(row, std::back_inserter(bands.back()));
    }
    return bands;
}

PageCut cut_page(const PagePieces& pieces, bool right_to_left) {
    return cut_page(pieces, parts_of(pieces), right_to_left);
}

void find_tables(PagePieces& pieces) {
    std::vector<Rect> cells;
    for (const PagePiece& piece : pieces) {
        if (piece.cell) cells.push_back(*piece.cell);
    }
    for (const Rect& table : joined_areas(cells, thickest_rule)) {
        for (PagePiece& piece : pieces) {
            if (piece.cell && piece.cell->intersected(table) == *piece.cell) piece.table = table;
        }
    }
}

}  // namespace orvan::pdf

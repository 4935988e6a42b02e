#include "page_cuts.h"

#include <algorithm>

namespace orvan::pdf {

namespace {

using Along = PageCut::Along;

// Columns stand apart; the lines of one column need not.
constexpr double narrowest_gutter = 3;

// Cuts wherever a straight line passes between the pieces.
std::vector<PagePieces> cut(PagePieces pieces, Along along) {
    // Both grow in the direction in which the parts are read.
    const auto begin = [along](const PagePiece& piece) {
        return along == Along::Columns ? piece.bounds.left : -piece.bounds.top;
    };
    const auto end = [along](const PagePiece& piece) {
        return along == Along::Columns ? piece.bounds.right : -piece.bounds.bottom;
    };
    const double narrowest = along == Along::Columns ? narrowest_gutter : 0;
    std::ranges::stable_sort(pieces, {}, begin);
    std::vector<PagePieces> parts;
    double reach = 0;
    for (const PagePiece& piece : pieces) {
        if (parts.empty() || begin(piece) - reach >= narrowest) {
            parts.emplace_back();
            reach = end(piece);
        }
        reach = std::max(reach, end(piece));
        parts.back().push_back(piece);
    }
    return parts;
}

// Side by side, columns of running text have long pieces, cells of a table short ones.
bool is_table(const PagePieces& pieces) {
    std::size_t lines = 0;
    for (const PagePiece& piece : pieces)
        lines += piece.lines;
    return lines <= 2 * pieces.size();
}

// Rows above each other that one gutter goes through belong together: columns whose pieces happen
// to end at the same height.
std::vector<PagePieces> join_columns(std::vector<PagePieces> rows) {
    std::vector<PagePieces> joined;
    for (PagePieces& row : rows) {
        if (!joined.empty()) {
            PagePieces both = joined.back();
            both.insert(both.end(), row.begin(), row.end());
            if (cut(both, Along::Columns).size() > 1) {
                joined.back() = std::move(both);
                continue;
            }
        }
        joined.push_back(std::move(row));
    }
    return joined;
}

}  // namespace

PageCut cut_page(const PagePieces& pieces, bool right_to_left) {
    std::vector<PagePieces> columns = cut(pieces, Along::Columns);
    std::vector<PagePieces> rows = cut(pieces, Along::Rows);
    if (columns.size() == 1) return {Along::Rows, join_columns(std::move(rows))};
    if (rows.size() > 1 && is_table(pieces)) return {Along::Rows, std::move(rows)};
    if (right_to_left) std::ranges::reverse(columns);
    return {Along::Columns, std::move(columns)};
}

}  // namespace orvan::pdf

/*
 * Learns from the rows of a page where texts begin below each other, and then tells for two
 * neighbours in a row whether a column ends between them. The constructor needs all rows at once,
 * from the top down, because a place counts as a column only after enough rows; the questions that
 * follow only read what it has kept. Edges are looked up by their rounded place and the places
 * next to it. Heights grow upwards, so a top is greater than its bottom.
 */
#include "column_gaps.h"

#include <algorithm>
#include <cmath>

namespace orvan::pdf {

namespace {

// No blank between words: wider, as far as lines are not stretched to a common edge.
bool is_gap(const PlacedText& before, const PlacedText& next) {
    return next.bounds.left - before.bounds.right > 1.2 * std::max(before.blank, next.blank);
}

bool is_wide_gap(const PlacedText& before, const PlacedText& next) {
    // The taller of the two decides: with type 10 high, the gap has to be wider than 8.
    const double height = std::max(before.bounds.height(), next.bounds.height());
    return next.bounds.left - before.bounds.right > 0.8 * height;
}

// How often something has to stand below each other, for that not to be chance: words do so now and
// then, amounts seldom, and seldom behind a wide gap.
constexpr std::size_t fewest_words = 6;
constexpr std::size_t fewest_amounts = 3;
constexpr int fewest_wide_gaps = 4;

// The words above and below a column of amounts.
constexpr std::size_t rows_near_by = 2;

}  // namespace

ColumnGaps::ColumnGaps(const std::vector<TextRow>& rows) {
    Columns lefts, rights;
    for (std::size_t row = 0; row < rows.size(); ++row) {
        const std::vector<PlacedText*>& texts = rows[row].texts;
        for (std::size_t i = 0; i < texts.size(); ++i) {
            const Rect& place = texts[i]->bounds;
            const bool is_behind_gap = i > 0 && is_gap(*texts[i - 1], *texts[i]);
            // Words count here as well, and so does the first text of a row: a column needs many
            // rows, but only two beginnings behind a gap. One row in between may lack it.
            add(begins_, place.left, place, row, 2, is_behind_gap);
            if (is_behind_gap && is_wide_gap(*texts[i - 1], *texts[i]))
                ++wide_gaps_[std::lround(place.left)];
            if (texts[i]->content == LineContent::Words) continue;
            if (texts[i]->content == LineContent::Mark)
                add(marks_, place.left, place, row, 2, i + 1 == texts.size());
            // The text beside an amount may take some lines.
            add(lefts, place.left, place, row, 4, is_behind_gap);
            // Amounts such as 9.50 and 1,200.00 may share only their right edge, others only the
            // left one, so both are tried. A column found by both is kept twice, which changes no
            // answer.
            add(rights, place.right, place, row, 4, is_behind_gap);
        }
    }
    for (auto column = begins_.begin(); column != begins_.end();) {
        Column& begin = column->second;
        begin.top = rows[begin.first].band.top;
        begin.bottom = rows[begin.last].band.bottom;
        const bool is_chance = begin.rows < fewest_words || begin.gaps < 2;
        column = is_chance ? begins_.erase(column) : std::next(column);
    }
    keep_amounts(lefts, rows);
    keep_amounts(rights, rows);
}

void ColumnGaps::keep_amounts(const Columns& columns, const std::vector<TextRow>& rows) {
    for (const auto& [place, column] : columns) {
        if (column.rows < fewest_amounts) continue;
        Column& kept = amounts_.emplace_back(column);
        // The row numbers are unsigned: a column that begins in row 1 reaches up to row 0 and must
        // not wrap around. Without rows there are no columns, and the subtraction below is not
        // reached.
        kept.top = rows[column.first - std::min(column.first, rows_near_by)].band.top;
        kept.bottom = rows[std::min(column.last + rows_near_by, rows.size() - 1)].band.bottom;
    }
}

void ColumnGaps::add(Columns& columns, double edge, const Rect& text, std::size_t row,
                     std::size_t next_rows, bool is_behind_gap) {
    const long key = std::lround(edge);
    // Rounding parts edges that nearly meet, such as 99.4 and 99.6 with the keys 99 and 100. So
    // the keys beside it are searched too, and the true distance decides.
    for (auto i = columns.lower_bound(key - 1); i != columns.end() && i->first <= key + 1; ++i) {
        Column& column = i->second;
        // With a last row of 5 and 2 for `next_rows`, row 7 still joins, but row 8 begins a new
        // column, perhaps under the same key: hence the multimap.
        if (std::abs(column.edge - edge) > same_place || row > column.last + next_rows) continue;
        column.left = std::min(column.left, text.left);
        column.right = std::max(column.right, text.right);
        // Two texts of one row count as one row. The edge stays that of the first text, so that a
        // column can't drift sideways.
        column.rows += row > column.last;
        column.gaps += is_behind_gap;
        column.last = row;
        return;
    }
    columns.emplace(key, Column{.edge = edge,
                                .left = text.left,
                                .right = text.right,
                                .first = row,
                                .last = row,
                                .rows = 1,
                                .gaps = is_behind_gap});
}

bool ColumnGaps::part(const PlacedText& before, const PlacedText& next) const {
    if (!is_gap(before, next)) return false;
    const double place = next.bounds.left;
    const long key = std::lround(place);
    // Wide gaps count over the whole page, however far apart their rows are. Where they are too
    // few, the columns below may still decide.
    if (is_wide_gap(before, next)) {
        int gaps = 0;
        for (auto i = wide_gaps_.lower_bound(key - 1); i != wide_gaps_.upper_bound(key + 1); ++i)
            gaps += i->second;
        if (gaps >= fewest_wide_gaps) return true;
    }
    return std::any_of(begins_.lower_bound(key - 1), begins_.upper_bound(key + 1),
                       [&](const auto& near) {
                           const Column& column = near.second;
                           return std::abs(column.edge - place) <= same_place &&
                                  next.bounds.top <= column.top + same_place &&
                                  next.bounds.bottom >= column.bottom - same_place;
                       });
}

bool ColumnGaps::is_between_sides(const PlacedText& text) const {
    const long key = std::lround(text.bounds.left);
    return text.content == LineContent::Mark &&
           std::any_of(marks_.lower_bound(key - 1), marks_.upper_bound(key + 1),
                       [&](const auto& near) {
                           // Unlike the other columns, marks were not sifted before, so their
                           // number is checked here. At least two of them must end their row.
                           // Their top and bottom are never set.
                           const Column& column = near.second;
                           return std::abs(column.edge - text.bounds.left) <= same_place &&
                                  column.rows >= fewest_amounts && column.gaps >= 2;
                       });
}

bool ColumnGaps::begin_amounts(const PlacedText& before, const PlacedText& next) const {
    if (!is_gap(before, next)) return false;
    const Rect& text = next.bounds;
    // The text only has to overlap the column, so a heading wider than its amounts is found too.
    // What stands before must end where the column begins, or gaps inside the column would part
    // it.
    return std::ranges::any_of(amounts_, [&](const Column& column) {
        return text.top <= column.top + same_place && text.bottom >= column.bottom - same_place &&
               text.right > column.left && text.left < column.right &&
               before.bounds.right <= column.left + same_place;
    });
}

}  // namespace orvan::pdf

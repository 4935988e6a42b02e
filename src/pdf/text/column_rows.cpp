/*
 * Finds what stands above, beside and below a block in its column, as a list of rows, and from
 * these how far the later rows move when the block's end moves. The pieces are cut again and
 * again, going on with the part that holds the block, until nothing parts it from the rest. What
 * is beside the block becomes a row before it, and its lowest baseline is held for the next row
 * below both. Heights grow upwards, and each block that takes part needs at least one line.
 */
#include "column_rows.h"

#include <algorithm>
#include <functional>
#include <limits>
#include <map>
#include <utility>

#include "page_cuts.h"
#include "paragraphs.h"

namespace orvan::pdf {

namespace {

bool is_fixed(const TextBlock& block) {
    switch (block.place.kind) {
        case TextKind::Note:
        case TextKind::Mark:
        case TextKind::Header:
        case TextKind::Footer:
            return true;
        default:
            return false;
    }
}

// The room that its lines take, from left to right on the paper.
Rect room_of(const TextBlock& block) {
    // From the last baseline up to half the type size above the first one: type of size 10 on the
    // baseline 700 reaches 705. What hangs below the last baseline is left out.
    const std::vector<LinePlace>& lines = block.place.lines;
    const auto [left, right] = edges_of(lines).turned(block.right_to_left);
    return {left, lines.back().baseline, right, lines.front().baseline + 0.5 * lines.front().size};
}

double lowest_baseline(const PageTextLayout& layout, const PagePieces& pieces) {
    double lowest = std::numeric_limits<double>::infinity();
    for (const PagePiece& piece : pieces)
        lowest = std::min(lowest, double{layout[piece.index].place.lines.back().baseline});
    return lowest;
}

// Rules go across the rows of a table, however long the texts in its cells are.
PageCut cut_between_rules(const PageTextLayout& layout, const PagePieces& pieces,
                          bool right_to_left) {
    std::vector<PagePieces> groups;
    std::map<std::uint32_t, std::size_t> rows;
    for (const PagePiece& piece : pieces) {
        const TextPlace& place = layout[piece.index].place;
        const auto [row, is_new] = rows.try_emplace(place.row.value_or(0), groups.size());
        if (place.cell && place.row && !is_new) {
            groups[row->second].push_back(piece);
        } else {
            // What is in no cell stays a group of its own. The entry it has just made must go, or
            // a later cell with the same row number would join it.
            if (!(place.cell && place.row) && is_new) rows.erase(row);
            groups.push_back({piece});
        }
    }
    // A single group is one row of the table, still to be cut into its cells. As many groups as
    // pieces means that no two share a row. Both are cut as they are.
    if (groups.size() == 1 || groups.size() == pieces.size())
        return cut_page(pieces, right_to_left);
    PagePieces whole;
    for (const PagePieces& group : groups) {
        PagePiece& all = whole.emplace_back(group.front());
        for (const PagePiece& piece : group)
            all.bounds = united(all.bounds, piece.bounds);
        // During this cut the index is that of a group, not of a block. Afterwards each group is
        // replaced by its members.
        all.index = whole.size() - 1;
    }
    PageCut cut = cut_page(whole, right_to_left);
    for (PagePieces& part : cut.parts) {
        PagePieces members;
        for (const PagePiece& piece : part)
            members.insert(members.end(), groups[piece.index].begin(), groups[piece.index].end());
        part = std::move(members);
    }
    return cut;
}

// What stands in two languages side by side begins together, paragraph for paragraph. Empty when
// these are columns that are read one after the other.
std::vector<PagePieces> parallel_rows(const PageTextLayout& layout, PagePieces pieces) {
    constexpr std::size_t fewest = 3;  // two may begin together by chance
    const auto top = [&](const PagePiece& piece) {
        return layout[piece.index].place.lines.front().baseline;
    };
    std::ranges::stable_sort(pieces, std::greater(), top);
    std::vector<PagePieces> rows;
    double end = 0;
    for (const PagePiece& piece : pieces) {
        // A piece whose top is not above the lowest bottom so far lies below the whole row, and
        // begins the next one.
        if (rows.empty() || piece.bounds.top <= end) {
            rows.emplace_back();
            end = piece.bounds.bottom;
        }
        end = std::min(end, piece.bounds.bottom);
        rows.back().push_back(piece);
    }
    // After sorting, the front begins highest and the back lowest: first baselines of 700 and
    // 700.4 go together, 700 and 688 don't. One row that fails, or has a single piece, makes all
    // of them columns.
    const bool are_parallel = std::ranges::all_of(rows, [&](const PagePieces& row) {
        return row.size() > 1 && top(row.front()) - top(row.back()) < 1;
    });
    return rows.size() >= fewest && are_parallel ? rows : std::vector<PagePieces>();
}

class RowsOfColumn {
  public:
    RowsOfColumn(const PageTextLayout& layout, std::size_t block)
        : layout_(layout), block_(block) {}

    // Those of `pieces`, which hold the block.
    void add_rows(const PagePieces& pieces, int depth) {
        PageCut cut = cut_between_rules(layout_, pieces, layout_[block_].right_to_left);
        if (cut.along == PageCut::Along::Columns) {
            // The row with the block comes back here and is cut into its columns. Alone it is
            // fewer than the rows that are needed, so it isn't taken for parallel again.
            std::vector<PagePieces> rows = parallel_rows(layout_, pieces);
            if (!rows.empty()) cut = {PageCut::Along::Rows, std::move(rows)};
        }
        const auto own = std::ranges::find_if(cut.parts, [&](const PagePieces& part) {
            return std::ranges::any_of(part, [&](const PagePiece& p) { return p.index == block_; });
        });
        if (cut.parts.size() == 1) return add_overlapping(*own, depth);
        if (cut.along == PageCut::Along::Rows) {
            for (auto part = cut.parts.begin(); part != own; ++part)
                add_row(*part, depth);
            add_rows(*own, depth);
            for (auto part = std::next(own); part != cut.parts.end(); ++part)
                add_row(*part, depth);
            return;
        }
        PagePieces beside;
        for (auto part = cut.parts.begin(); part != cut.parts.end(); ++part) {
            if (part != own) beside.insert(beside.end(), part->begin(), part->end());
        }
        add_row(beside, depth);
        add_rows(*own, depth + 1);
        // Held only after the block's own column is done: rows further down in that column don't
        // depend on what is beside it, but the next row below both does.
        hold(lowest_baseline(layout_, beside));
    }

    ColumnRows take() { return std::move(found_); }

  private:
    // Pieces that no straight line parts: those that begin below the block's last line follow it.
    void add_overlapping(const PagePieces& pieces, int depth) {
        const double end = layout_[block_].place.lines.back().baseline;
        PagePieces own, beside, below;
        for (const PagePiece& piece : pieces) {
            // With the block's last baseline at 400, a piece that begins at 380 follows it, and
            // one that begins at 420 is beside it, even if it reaches further down.
            const bool is_below = layout_[piece.index].place.lines.front().baseline < end;
            (piece.index == block_ ? own : is_below ? below : beside).push_back(piece);
        }
        if (!beside.empty()) add_row(beside, depth);
        found_.own = found_.rows.size();
        add_row(own, depth);
        if (!beside.empty()) hold(lowest_baseline(layout_, beside));
        if (!below.empty()) add_row(below, depth);
    }

    // Columns inside columns may end with no row between them. The lowest baseline counts: 300 and
    // then 250 leave 250.
    void hold(double baseline) { held_at_ = std::min(held_at_.value_or(baseline), baseline); }

    void add_row(const PagePieces& pieces, int depth) {
        ColumnRow& row = found_.rows.emplace_back();
        row.depth = depth;
        // Taken and cleared at once, so that it binds only the first row that follows.
        row.held_at = std::exchange(held_at_, std::nullopt);
        row.top = -std::numeric_limits<double>::infinity();
        for (const PagePiece& piece : pieces) {
            const LinePlace& first = layout_[piece.index].place.lines.front();
            row.top = std::max(row.top, first.baseline + height_of_type * first.size);
            row.blocks.push_back(piece.index);
        }
        row.bottom = lowest_baseline(layout_, pieces);
    }

    const PageTextLayout& layout_;
    std::size_t block_;
    ColumnRows found_;
    std::optional<double> held_at_;  // of the next row
};

// Goes with the row that it begins beside, if any.
void add_note(const TextPlace& note, std::size_t block, std::vector<ColumnRow>& rows) {
    // Searched from the last row back, for the nearest one that begins above the note. A note
    // above all rows goes with none, and the top and bottom of a row stay as they are.
    const auto beside = std::ranges::find_if(rows.rbegin(), rows.rend(), [&](const auto& row) {
        return row.top > note.lines.front().baseline;
    });
    if (beside != rows.rend()) beside->blocks.push_back(block);
}

}  // namespace

std::vector<double> ColumnRows::shifts(double old_end, double new_end) const {
    // Zeros for the block's own row and those before it, which stay in place.
    std::vector<double> shifts(own + 1);
    for (std::size_t i = own + 1; i < rows.size(); ++i) {
        const ColumnRow& row = rows[i];
        if (row.held_at) {
            // Both ends stop at what is beside. If the block ended at 400 and now ends at 370, a
            // text beside it down to 380 leaves a shift of -10, and one down to 300 leaves none.
            old_end = std::min(old_end, *row.held_at);
            new_end = std::min(new_end, *row.held_at);
        }
        shifts.push_back(new_end - old_end);
        // The row hands its own shift on: the next one moves as far, unless it is held as well.
        old_end = row.bottom;
        new_end = row.bottom + shifts.back();
    }
    return shifts;
}

ColumnRows rows_of_column(const PageTextLayout& layout, std::size_t block) {
    const TextPlace& own = layout[block].place;
    const auto is_in_column = [&](const TextBlock& other) {
        if (own.kind == TextKind::Footer) return other.place.kind == TextKind::Footer;
        return !is_fixed(other);
    };
    PagePieces pieces;
    for (std::size_t i = 0; i < layout.size(); ++i) {
        const TextPlace& place = layout[i].place;
        // The block itself is always among the pieces, even when it is a note or header, since the
        // cuts look for the part that holds it.
        if (place.direction == own.direction && (i == block || is_in_column(layout[i])))
            pieces.push_back({room_of(layout[i]), place.lines.size(), i});
    }
    RowsOfColumn rows(layout, block);
    rows.add_rows(pieces, 0);
    ColumnRows column = rows.take();
    // Notes take no part in the cuts, and are added when the tops of all rows are known.
    for (std::size_t i = 0; i < layout.size(); ++i) {
        const TextPlace& place = layout[i].place;
        if (i != block && place.kind == TextKind::Note && place.direction == own.direction)
            add_note(place, i, column.rows);
    }
    return column;
}

}  // namespace orvan::pdf

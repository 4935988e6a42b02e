#include "column_rows.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

#include "page_cuts.h"
#include "pdf/text/paragraphs/paragraphs.h"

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

// The column's pieces of the page.
class Pieces {
  public:
    Pieces(const PageTextLayout& layout, const ColumnPiece& own) : layout_(layout) {
        const TextPlace& place = layout[own.block].place;
        const auto is_in_column = [&](const TextBlock& other) {
            if (place.kind == TextKind::Footer) return other.place.kind == TextKind::Footer;
            return !is_fixed(other);
        };
        for (std::size_t i = 0; i < layout.size(); ++i) {
            const TextPlace& other = layout[i].place;
            if (other.direction != place.direction) continue;
            if (i != own.block && !is_in_column(layout[i])) continue;
            for (const ColumnPiece& piece : rows_in(layout, i)) {
                const bool is_own = i == own.block && piece.first_line >= own.first_line &&
                                    piece.end_line <= own.end_line;
                if (!is_own) {
                    all_.push_back(piece);
                } else if (piece.first_line == own.first_line) {
                    own_ = all_.size();
                    all_.push_back(own);
                }
            }
        }
    }

    std::size_t own() const { return own_; }
    const ColumnPiece& operator[](const PagePiece& piece) const { return all_[piece.index]; }
    const LinePlace& first(const PagePiece& piece) const {
        return (*this)[piece].lines(layout_).front();
    }
    const LinePlace& last(const PagePiece& piece) const {
        return (*this)[piece].lines(layout_).back();
    }

    double lowest_baseline(const PagePieces& pieces) const {
        double lowest = unlimited;
        for (const PagePiece& piece : pieces)
            lowest = std::min(lowest, double{last(piece).baseline});
        return lowest;
    }

    // With the room that their lines take, from left to right on the paper.
    PagePieces on_page() const {
        PagePieces pieces;
        for (const ColumnPiece& piece : all_) {
            const TextBlock& block = layout_[piece.block];
            const TextPlace& place = block.place;
            pieces.push_back(piece_of(piece.lines(layout_), block.right_to_left,
                                      place.figure ? place.figure : place.cell, pieces.size()));
        }
        find_tables(pieces);
        return pieces;
    }

  private:
    const PageTextLayout& layout_;
    std::vector<ColumnPiece> all_;
    std::size_t own_ = 0;
};

class RowsOfColumn {
  public:
    RowsOfColumn(const Pieces& all, bool right_to_left)
        : all_(all), right_to_left_(right_to_left) {}

    // Those of `pieces`, which hold the block.
    void add_rows(const PagePieces& pieces, int depth) {
        PageCut cut = cut_page(pieces, right_to_left_);
        if (cut.along == PageCut::Along::Columns) {
            std::vector<PagePieces> rows = parallel_rows(pieces);
            if (!rows.empty()) cut = {PageCut::Along::Rows, std::move(rows)};
        }
        const auto own = std::ranges::find_if(cut.parts, [&](const PagePieces& part) {
            return std::ranges::any_of(part,
                                       [&](const PagePiece& p) { return p.index == all_.own(); });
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
        hold(all_.lowest_baseline(beside));
    }

    ColumnRows take() { return std::move(found_); }

  private:
    // Pieces that no straight line parts: those that begin below the block's last line follow it.
    void add_overlapping(const PagePieces& pieces, int depth) {
        const auto own = std::ranges::find(pieces, all_.own(), &PagePiece::index);
        const double end = all_.last(*own).baseline;
        PagePieces beside, below;
        for (const PagePiece& piece : pieces) {
            if (piece.index != own->index)
                (all_.first(piece).baseline < end ? below : beside).push_back(piece);
        }
        if (!beside.empty()) add_row(beside, depth);
        found_.own = found_.rows.size();
        add_row({*own}, depth);
        if (!beside.empty()) hold(all_.lowest_baseline(beside));
        if (!below.empty()) add_row(below, depth);
    }

    void hold(double baseline) { held_at_ = std::min(held_at_.value_or(baseline), baseline); }

    void add_row(const PagePieces& pieces, int depth) {
        ColumnRow& row = found_.rows.emplace_back();
        row.depth = depth;
        row.held_at = std::exchange(held_at_, std::nullopt);
        row.top = -std::numeric_limits<double>::infinity();
        for (const PagePiece& piece : pieces) {
            const LinePlace& first = all_.first(piece);
            row.top = std::max(row.top, first.baseline + height_of_type * first.size);
            row.pieces.push_back(all_[piece]);
        }
        row.bottom = all_.lowest_baseline(pieces);
    }

    const Pieces& all_;
    bool right_to_left_;
    ColumnRows found_;
    std::optional<double> held_at_;  // of the next row
};

// Goes with the row that it begins beside, if any.
void add_note(const TextPlace& note, std::size_t block, std::vector<ColumnRow>& rows) {
    const auto beside = std::ranges::find_if(rows.rbegin(), rows.rend(), [&](const auto& row) {
        return row.top > note.lines.front().baseline;
    });
    if (beside != rows.rend()) beside->pieces.push_back({block, 0, note.lines.size()});
}

}  // namespace

std::vector<double> ColumnRows::shifts(double old_end, double new_end) const {
    std::vector<double> shifts(own + 1);
    for (std::size_t i = own + 1; i < rows.size(); ++i) {
        const ColumnRow& row = rows[i];
        if (row.held_at) {
            old_end = std::min(old_end, *row.held_at);
            new_end = std::min(new_end, *row.held_at);
        }
        shifts.push_back(new_end - old_end);
        old_end = row.bottom;
        new_end = row.bottom + shifts.back();
    }
    return shifts;
}

std::vector<ColumnPiece> rows_in(const PageTextLayout& layout, std::size_t block) {
    const TextPlace& own = layout[block].place;
    const std::size_t count = own.lines.size();
    const auto begins_text = [](const std::vector<LinePlace>& lines, std::size_t line) {
        return line == 0 || !lines[line - 1].flows_on;
    };
    const auto begins_beside = [&](const TextBlock& other, const LinePlace& line) {
        const std::vector<LinePlace>& lines = other.place.lines;
        for (std::size_t i = 0; i < lines.size(); ++i) {
            const bool is_level = are_on_one_line(lines[i].baseline, line.baseline,
                                                  std::max(lines[i].size, line.size));
            if (is_level && begins_text(lines, i)) return true;
        }
        return false;
    };
    const auto begins_row = [&](std::size_t line) {
        return begins_text(own.lines, line) &&
               std::ranges::any_of(layout, [&](const TextBlock& other) {
                   return &other != &layout[block] && other.place.direction == own.direction &&
                          !is_fixed(other) && begins_beside(other, own.lines[line]);
               });
    };
    if (count == 1 || own.kind == TextKind::Cell || is_fixed(layout[block]) || !begins_row(0))
        return {{block, 0, count}};
    std::vector<ColumnPiece> rows{{block, 0, 1}};
    for (std::size_t i = 1; i < count; ++i) {
        if (begins_row(i)) rows.push_back({block, i, i});
        rows.back().end_line = i + 1;
    }
    return rows;
}

ColumnRows rows_of_column(const PageTextLayout& layout, const ColumnPiece& own) {
    const Pieces all(layout, own);
    const TextBlock& block = layout[own.block];
    RowsOfColumn rows(all, block.right_to_left);
    rows.add_rows(all.on_page(), 0);
    ColumnRows column = rows.take();
    for (std::size_t i = 0; i < layout.size(); ++i) {
        const TextPlace& place = layout[i].place;
        if (i != own.block && place.kind == TextKind::Note &&
            place.direction == block.place.direction)
            add_note(place, i, column.rows);
    }
    return column;
}

}  // namespace orvan::pdf

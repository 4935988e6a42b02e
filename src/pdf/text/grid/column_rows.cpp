#include "column_rows.h"

#include <algorithm>
#include <utility>

#include "drawn_shapes.h"
#include "page_cuts.h"
#include "pdf/text/paragraphs/paragraphs.h"

namespace orvan::pdf {

namespace {

bool is_fixed(const TextBlock& block) {
    constexpr TextKind fixed[] = {TextKind::Note, TextKind::Mark, TextKind::Header,
                                  TextKind::Footer};
    return std::ranges::find(fixed, block.place.kind) != std::end(fixed);
}

class RowsOfColumn {
  public:
    RowsOfColumn(const PageTextLayout& layout, const ColumnPiece& own)
        : layout_(layout), right_to_left_(layout[own.block].right_to_left) {
        const TextPlace& place = layout[own.block].place;
        PagePieces pieces, marks;
        for (std::size_t i = 0; i < layout.size(); ++i) {
            const TextPlace& other = layout[i].place;
            if (other.kind == TextKind::Mark && other.direction == place.direction)
                marks.push_back(piece_of(other.lines, layout[i].right_to_left, {}, i));
            const bool is_in_column = place.kind == TextKind::Footer
                                          ? other.kind == TextKind::Footer
                                          : i == own.block || !is_fixed(layout[i]);
            if (!is_in_column || other.direction != place.direction) continue;
            for (const ColumnPiece& row : rows_in(layout, i)) {
                const bool is_own = i == own.block && row.first_line >= own.first_line &&
                                    row.end_line <= own.end_line;
                if (is_own && row.first_line > own.first_line) continue;
                if (is_own) own_ = all_.size();
                all_.push_back(is_own ? own : row);
                pieces.push_back(piece_of(all_.back().lines(layout), layout[i].right_to_left,
                                          other.figure ? other.figure : other.cell, pieces.size()));
                pieces.back().order = i;
            }
        }
        own_cell_ = pieces[own_].cell;
        reach_ = reach_beside(pieces, marks);
        find_tables(pieces);
        add_rows(pieces, 0);
    }

    ColumnRows take() { return std::move(found_); }

  private:
    // Those of `pieces`, which hold the block.
    void add_rows(const PagePieces& pieces, int depth) {
        PageCut cut = cut_page(pieces, right_to_left_);
        if (cut.along == PageCut::Along::Columns) {
            std::vector<PagePieces> rows = parallel_rows(pieces, right_to_left_);
            if (rows.empty()) rows = cut_into_bands(pieces);
            if (rows.size() > 1) cut = {PageCut::Along::Rows, std::move(rows)};
        }
        if (cut.parts.size() == 1) return add_overlapping(pieces, depth);
        if (cut.along == PageCut::Along::Rows) put_beside(cut.parts);
        PagePieces beside;
        const PagePieces* own = nullptr;
        for (const PagePieces& part : cut.parts) {
            if (std::ranges::find(part, own_, &PagePiece::index) != part.end()) {
                own = &part;
                if (cut.along == PageCut::Along::Rows) add_rows(part, depth);
            } else if (cut.along == PageCut::Along::Rows) {
                add_row(part, depth);
            } else {
                beside.insert(beside.end(), part.begin(), part.end());
            }
        }
        if (cut.along == PageCut::Along::Rows) return;
        add_row(beside, depth);
        const Edges outer = std::exchange(reach_, reach_beside(*own, beside));
        add_rows(*own, depth + 1);
        reach_ = outer;
        hold(beside);
    }

    // Where a column would reach over others beside it, it does so only up to these.
    Edges reach_beside(const PagePieces& own, const PagePieces& others) const {
        const Rect texts = around(own);
        Edges columns{texts.left, texts.right};
        for (const PagePiece& piece : own) {
            const TextBlock& block = layout_[all_[piece.index].block];
            const TextPlace& place = block.place;
            const Edges column =
                place.cell
                    ? Edges{place.cell->left, place.cell->right}
                    : Edges{place.column_left, place.column_right}.turned(block.right_to_left);
            columns = {std::min(columns.left, column.left - 1),
                       std::max(columns.right, column.right + 1)};
        }
        constexpr double part = 0.4;  // of the way to them: a rule in the middle stays
        Edges reach = reach_;
        for (const PagePiece& piece : others) {
            const Rect& other = piece.bounds;
            // What is drawn below the last lines of a row belongs to all of it.
            const bool is_beside =
                other.bottom < texts.top && other.top - piece.size / 2 > texts.bottom;
            if (!is_beside) continue;
            if (other.left >= texts.right) {
                const double end = std::min(columns.right, other.left);
                reach.right = std::min(reach.right, end + part * (other.left - end));
            }
            if (other.right <= texts.left) {
                const double end = std::max(columns.left, other.right);
                reach.left = std::max(reach.left, end + part * (other.right - end));
            }
        }
        return reach;
    }

    // A cell may reach over several rows. These stand beside it, and only what is below it follows.
    void put_beside(std::vector<PagePieces>& rows) const {
        if (!own_cell_) return;
        const auto is_own = [&](const PagePieces& row) {
            return std::ranges::find(row, own_, &PagePiece::index) != row.end();
        };
        std::stable_partition(
            std::ranges::find_if(rows, is_own), rows.end(), [&](const PagePieces& row) {
                const std::optional<Rect>& cell = row.front().cell;
                return cell && cell->top < own_cell_->top - thickest_rule &&
                       cell->top > own_cell_->bottom + thickest_rule && !is_own(row);
            });
    }

    // Pieces that no straight line parts: those that begin below the block's last line follow it.
    void add_overlapping(const PagePieces& pieces, int depth) {
        const PagePiece& own = *std::ranges::find(pieces, own_, &PagePiece::index);
        PagePieces beside, below;
        for (const PagePiece& piece : pieces) {
            const bool is_below = piece.bounds.top - 0.5 * piece.size < own.bounds.bottom;
            if (piece.index != own_) (is_below ? below : beside).push_back(piece);
        }
        if (!beside.empty()) add_row(beside, depth);
        found_.own = found_.rows.size();
        add_row({own}, depth);
        hold(beside);
        if (!below.empty()) add_row(below, depth);
    }

    // What stands in a cell that reaches over further rows ends with those.
    void hold(const PagePieces& beside) {
        for (const PagePiece& piece : beside) {
            const bool goes_on =
                own_cell_ && piece.cell && piece.cell->bottom < own_cell_->bottom - thickest_rule;
            if (goes_on) continue;
            held_at_ = std::min(held_at_.value_or(unlimited), piece.bounds.bottom);
        }
    }

    void add_row(const PagePieces& pieces, int depth) {
        ColumnRow& row = found_.rows.emplace_back();
        row.depth = depth;
        row.reach = reach_.turned(right_to_left_);
        row.held_at = std::exchange(held_at_, std::nullopt);
        row.top = -unlimited;
        for (const PagePiece& piece : pieces) {
            row.top = std::max(row.top, piece.bounds.top + (height_of_type - 0.5) * piece.size);
            row.pieces.push_back(all_[piece.index]);
        }
        row.bottom = around(pieces).bottom;
    }

    const PageTextLayout& layout_;
    const bool right_to_left_;
    Edges reach_{-unlimited, unlimited};  // of the present column
    std::vector<ColumnPiece> all_;        // by the indexes of the page's pieces
    std::size_t own_ = 0;
    std::optional<Rect> own_cell_;
    ColumnRows found_;
    std::optional<double> held_at_;  // of the next row
};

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
    const auto begins_row = [&](std::size_t line) {
        const LinePlace& here = own.lines[line];
        const auto begins_beside = [&](const TextBlock& other) {
            const std::vector<LinePlace>& lines = other.place.lines;
            if (&other == &layout[block] || is_fixed(other)) return false;
            for (std::size_t i = 0; i < lines.size(); ++i) {
                const double size = std::max(lines[i].size, here.size);
                if (are_on_one_line(lines[i].baseline, here.baseline, size) &&
                    begins_text(lines, i))
                    return other.place.direction == own.direction;
            }
            return false;
        };
        return begins_text(own.lines, line) && std::ranges::any_of(layout, begins_beside);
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
    ColumnRows column = RowsOfColumn(layout, own).take();
    for (std::size_t i = 0; i < layout.size(); ++i) {
        const TextPlace& note = layout[i].place;
        if (i == own.block || note.kind != TextKind::Note ||
            note.direction != layout[own.block].place.direction)
            continue;
        // Goes with the row that it begins beside.
        for (auto row = column.rows.rbegin(); row != column.rows.rend(); ++row) {
            if (row->top <= note.lines.front().baseline) continue;
            row->pieces.push_back({i, 0, note.lines.size()});
            break;
        }
    }
    return column;
}

}  // namespace orvan::pdf

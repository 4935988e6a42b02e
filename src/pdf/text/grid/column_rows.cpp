#include "column_rows.h"

#include <algorithm>
#include <utility>

#include "drawn_shapes.h"
#include "page_parts.h"
#include "pdf/text/lines/line_shape.h"

namespace orvan::pdf {

namespace {

bool is_fixed(const TextBlock& block) {
    constexpr TextKind fixed[] = {TextKind::Note, TextKind::Mark, TextKind::Header,
                                  TextKind::Footer};
    return std::ranges::find(fixed, block.place.kind) != std::end(fixed);
}

// Walks down to the place of a block in the rows and columns of its page.
class RowsOfColumn {
  public:
    RowsOfColumn(const PageTextLayout& layout, std::size_t own)
        : layout_(layout), own_(own), right_to_left_(layout[own].right_to_left) {
        const TextPlace& place = layout[own].place;
        const bool is_at_edge = place.kind == TextKind::Header || place.kind == TextKind::Footer;
        PagePieces texts, marks;
        for (std::size_t i = 0; i < layout.size(); ++i) {
            const TextPlace& other = layout[i].place;
            if (other.direction != place.direction) continue;
            const PagePiece piece = piece_of(other, layout[i].right_to_left, i);
            const bool is_in_column = i == own || (is_at_edge && other.kind == place.kind) ||
                                      (place.kind != TextKind::Footer && !is_fixed(layout[i]));
            if (is_in_column) texts.push_back(piece);
            if (other.kind == TextKind::Mark) marks.push_back(piece);
            if (i == own) own_cell_ = piece.cell;
        }
        reach_ = reach_beside(texts, marks);
        add_rows(texts, 0, 0);
    }

    ColumnRows take() { return std::move(found_); }

  private:
    // Of texts that are one part of the page down to this level, and hold the block.
    void add_rows(const PagePieces& texts, std::size_t level, int depth) {
        std::vector<PagePieces> parts = parts_at(level, texts);
        if (parts.empty()) return add_overlapping(texts, depth);
        if (parts.size() == 1) return add_rows(texts, level + 1, depth);
        const bool are_columns = level % 2 != 0;
        if (!are_columns) put_beside(parts);
        PagePieces column, beside;
        for (const PagePieces& part : parts) {
            const bool is_own = holds_own(part);
            if (!are_columns) {
                is_own ? add_rows(part, level + 1, depth) : add_row(part, depth);
            } else {
                PagePieces& side = is_own ? column : beside;
                side.insert(side.end(), part.begin(), part.end());
            }
        }
        if (!are_columns) return;
        add_row(beside, depth);
        const Edges outer = std::exchange(reach_, reach_beside(column, beside));
        add_rows(column, level + 1, depth + 1);
        reach_ = outer;
        hold(beside);
    }

    bool holds_own(const PagePieces& part) const {
        return std::ranges::find(part, own_, &PagePiece::index) != part.end();
    }

    // Where a column would reach over others beside it, it does so only up to these.
    Edges reach_beside(const PagePieces& own, const PagePieces& others) const {
        const Rect texts = around(own);
        Edges columns{texts.left, texts.right};
        for (const PagePiece& piece : own) {
            const TextBlock& block = layout_[piece.index];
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
        std::stable_partition(
            std::ranges::find_if(rows, [&](const PagePieces& row) { return holds_own(row); }),
            rows.end(), [&](const PagePieces& row) {
                const std::optional<Rect>& cell = row.front().cell;
                return cell && cell->top < own_cell_->top - thickest_rule &&
                       cell->top > own_cell_->bottom + thickest_rule && !holds_own(row);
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
            row.blocks.push_back(piece.index);
        }
        row.bottom = around(pieces).bottom;
    }

    const PageTextLayout& layout_;
    const std::size_t own_;
    const bool right_to_left_;
    Edges reach_{-unlimited, unlimited};  // of the present column
    std::optional<Rect> own_cell_;
    ColumnRows found_;
    std::optional<double> held_at_;  // of the next row
};

}  // namespace

std::vector<double> ColumnRows::shifts(double old_end, double new_end) const {
    std::vector<double> shifts(own + 1);
    for (std::size_t i = own + 1; i < rows.size(); ++i) {
        const ColumnRow& row = rows[i];
        if (row.held_at && row.top > *row.held_at) {
            // It begins beside what keeps its place, and goes on below that.
            new_end = std::min(new_end, old_end);
        } else if (row.held_at) {
            old_end = std::min(old_end, *row.held_at);
            new_end = std::min(new_end, *row.held_at);
        }
        shifts.push_back(new_end - old_end);
        old_end = row.bottom;
        new_end = row.bottom + shifts.back();
    }
    return shifts;
}

ColumnRows rows_of_column(const PageTextLayout& layout, std::size_t block) {
    ColumnRows column = RowsOfColumn(layout, block).take();
    for (std::size_t i = 0; i < layout.size(); ++i) {
        const TextPlace& note = layout[i].place;
        if (i == block || note.kind != TextKind::Note ||
            note.direction != layout[block].place.direction)
            continue;
        // Goes with the row that it begins beside.
        for (auto row = column.rows.rbegin(); row != column.rows.rend(); ++row) {
            if (row->top <= note.lines.front().baseline) continue;
            row->blocks.push_back(i);
            break;
        }
    }
    return column;
}

}  // namespace orvan::pdf

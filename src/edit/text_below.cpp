#include "text_below.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "drawn_with_text.h"
#include "pdfobj/structure/page_annotations.h"
#include "pdfobj/structure/widgets.h"
#include "text_extent.h"

namespace orvan::edit {

namespace {

constexpr double least_change = 0.5;  // points

// The table row that a block stands in.
struct Row {
    double bottom = 0;
    double top = 0;
    double table_left = 0;
    double table_right = 0;
    double table_bottom = 0;
};

std::optional<Row> row_around(const EditedPage& page, const BlockText& block) {
    const std::optional<pdf::TableGrid>& table = page.reading().table;
    if (!table || block.from_page.a != 1 || block.from_page.d != 1) return std::nullopt;
    const double size = block.pieces[0].size;
    const double bottom = block.lines.back().baseline;
    const double top = block.lines.front().baseline + size * 0.7;
    const auto cell = table->cell_at({(block.left() + block.right()) / 2, (bottom + top) / 2});
    if (!cell) return std::nullopt;
    return Row{cell->bottom, cell->top, table->columns.front(), table->columns.back(),
               table->rows.front()};
}

class Below {
  public:
    Below(EditedPage& page, const TextEdit& edit, const BlockChange& change)
        : page_(page), block_(change.old_block) {
        for (const std::uint64_t id : block_object_ids(edit))
            own_texts_.insert(page.text_with_id(id));
    }

    void move(const BlockChange& change) {
        if (const std::optional<Row> row = row_around(page_, block_)) {
            // Another cell of the row may reach lower than this one.
            const double others = lowest_line_in(*row);
            const double shift =
                std::min(change.new_last_line, others) - std::min(change.old_last_line, others);
            if (std::abs(shift) >= least_change) resize_row(*row, shift);
            return;
        }
        const double shift = change.new_last_line - change.old_last_line;
        if (std::abs(shift) >= least_change) move_texts(shift, change.old_last_line);
    }

  private:
    template <typename Visit>
    void for_each_other_text(const Visit& visit) const {
        const std::vector<pdfobj::PaintedText>& texts = page_.painting().texts;
        for (std::size_t i = 0; i < texts.size(); ++i) {
            if (own_texts_.contains(i)) continue;
            const TextExtent extent = measure_text(texts[i], block_.from_page);
            if (extent.size > 0) visit(i, extent);
        }
    }

    double lowest_line_in(const Row& row) const {
        double lowest = row.top;
        for_each_other_text([&](std::size_t, const TextExtent& text) {
            const double middle = (text.start + text.end) / 2;
            const bool is_inside = text.baseline >= row.bottom && text.baseline <= row.top &&
                                   middle >= row.table_left && middle <= row.table_right;
            if (is_inside) lowest = std::min(lowest, text.baseline);
        });
        return lowest;
    }

    void resize_row(const Row& row, double shift) {
        // At or below the row's lower rule; what is beside the table stays.
        const auto follows = [&](double left, double right, double top) {
            return top <= row.bottom + 1 &&
                   (top <= row.table_bottom + 1 ||
                    (right >= row.table_left - 2 && left <= row.table_right + 2));
        };
        for_each_other_text([&](std::size_t index, const TextExtent& text) {
            if (follows(text.start, text.end, text.baseline + text.size * 0.7)) {
                page_.shift_text(index, block_.page_shift(0, shift));
            }
        });
        const std::vector<pdfobj::PaintedShape>& shapes = page_.painting().shapes;
        for (std::size_t i = 0; i < shapes.size(); ++i) {
            const Rect& bounds = shapes[i].bounds;
            if (follows(bounds.left, bounds.right, bounds.top)) {
                page_.shift_shape(i, block_.page_shift(0, shift));
            }
        }
    }

    // The upper edge of the form that follows. Its fields stay where they are, and so must the
    // texts that tell what to fill in.
    double form_below(double last_line) const {
        double top = -std::numeric_limits<double>::infinity();
        for (const pdfobj::PageAnnotation& annotation : pdfobj::page_annot_refs(page_.page())) {
            const auto field = pdfobj::read_widget_summary(annotation.object);
            if (!field) continue;
            const Rect place = block_.from_page.bounds(field->rect);
            if (place.top < last_line) top = std::max(top, place.top);
        }
        return top;
    }

    void move_texts(double shift, double last_line) {
        const double form = form_below(last_line);
        const double left = block_.left();
        const double right = block_.right();
        std::vector<TextExtent> moved;
        std::unordered_set<std::size_t> moved_texts;
        for_each_other_text([&](std::size_t index, const TextExtent& text) {
            const bool is_below = text.baseline < last_line - text.size / 2;
            if (!is_below || !text.runs_along || text.baseline < form) return;
            const double width = text.end - text.start;
            const double overlap = std::min(text.end, right) - std::max(text.start, left);
            const bool stands_under =
                overlap > 0.2 * std::min(width, right - left) || std::abs(text.start - left) < 24;
            if (!stands_under) return;
            page_.shift_text(index, block_.page_shift(0, shift));
            moved.push_back(text);
            moved_texts.insert(index);
        });
        const bool is_upright = block_.from_page.a == 1 && block_.from_page.d == 1;
        if (!is_upright || moved.empty()) return;
        const DrawnWithText drawn(page_, std::move(moved), form, last_line);
        for_each_other_text([&](std::size_t index, const TextExtent& text) {
            const Rect line{text.start, text.baseline, text.end, text.baseline};
            if (!moved_texts.contains(index) && drawn.is_in_table(line))
                page_.shift_text(index, block_.page_shift(0, shift));
        });
        const std::vector<pdfobj::PaintedShape>& shapes = page_.painting().shapes;
        for (std::size_t i = 0; i < shapes.size(); ++i) {
            if (drawn.moves(shapes[i].bounds)) page_.shift_shape(i, block_.page_shift(0, shift));
        }
    }

    EditedPage& page_;
    const BlockText& block_;
    std::unordered_set<std::size_t> own_texts_;
};

}  // namespace

void move_what_is_below(EditedPage& page, const TextEdit& edit, const BlockChange& change) {
    Below(page, edit, change).move(change);
}

}  // namespace orvan::edit

#include "text_below.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>

#include "base/app_error.h"
#include "moved_annotations.h"
#include "page_parts.h"
#include "pdf/text/paragraphs.h"
#include "pdfobj/page_tree.h"

namespace orvan::edit {

namespace {

constexpr double unlimited = std::numeric_limits<double>::infinity();
constexpr double least_change = 0.5;  // points
constexpr double same_line = 1;

// What has its upper edge at or below `top` moves by this much.
struct Step {
    double top = 0;
    double shift = 0;
};

// Texts on one line that move, and by how much less than the others they do.
struct Row {
    double baseline = 0;
    double eased = 0;
};

class Below {
  public:
    Below(EditedPage& page, const BlockChange& change,
          const std::unordered_set<std::size_t>& own_texts)
        : page_(page),
          change_(change),
          block_(change.old_block),
          own_texts_(own_texts),
          parts_(page, block_, own_texts),
          size_(block_.pieces[0].size),
          reach_{block_.left(), block_.lines.back().baseline, block_.right(),
                 block_.lines.front().baseline} {}

    void plan() {
        const bool is_upright = block_.from_page.a == 1 && block_.from_page.d == 1;
        const auto& table = page_.reading().table;
        const Point middle{
            (block_.left() + block_.right()) / 2,
            (block_.lines.front().baseline + size_ * 0.7 + change_.old_last_line) / 2};
        if (table && is_upright) cell_ = table->cell_at(middle);
        if (cell_) {
            row_ = {cell_->left, cell_->right};
            for (const pdf::TableGrid::Rule& rule : table->row_rules) {
                if (rule.place == cell_->bottom && rule.begin < cell_->right &&
                    rule.end > cell_->left)
                    row_ = {rule.begin, rule.end};
            }
            table_ = {table->columns.front(), table->rows.front(), table->columns.back(),
                      table->rows.back()};
            plan_cell();
        } else {
            plan_rows();
            plan_below();
        }
        if (std::ranges::any_of(steps_, moves)) read_rows();
    }

    void move() {
        plan();
        make_room();
        if (std::ranges::none_of(steps_, moves)) return;
        move_texts();
        reach_shapes();
        move_shapes();
        move_annotations(page_.page(), [&](const Rect& place) {
            return block_.page_shift(0, full_shift_of(block_.from_page.bounds(place)));
        });
    }

    // Everything that moves, on the page.
    std::optional<Rect> area() {
        plan();
        const auto first = std::ranges::find_if(steps_, moves);
        if (first == steps_.end()) return std::nullopt;
        reach_shapes();
        const double bottom = parts_.foot_below(reach_);
        if (bottom >= first->top) return std::nullopt;
        return block_.to_page.bounds({reach_.left, bottom, reach_.right, first->top});
    }

  private:
    static bool moves(const Step& step) { return std::abs(step.shift) >= least_change; }
    static double upper_edge(const TextExtent& text) { return text.baseline + 0.7 * text.size; }

    bool stands_under(const TextExtent& text) const {
        return text.start < block_.right() && text.end > block_.left();
    }
    // The columns of a table move together, and so does what follows it.
    bool is_beside(const Rect& place) const {
        const bool is_of_table = cell_ && place.left < row_.right && place.right > row_.left;
        const bool is_in_same_cell = is_of_table && place.left >= cell_->left &&
                                     place.right <= cell_->right && place.bottom >= cell_->bottom;
        return (!is_of_table || is_in_same_cell) && parts_.is_beside(place);
    }
    bool is_beside(const TextExtent& text) const {
        return is_beside(Rect{text.start, text.baseline, text.end, upper_edge(text)});
    }

    template <typename Visit>
    void for_each_other_text(const Visit& visit) const {
        for (std::size_t i = 0; i < parts_.texts().size(); ++i) {
            const TextExtent& text = parts_.texts()[i];
            if (own_texts_.contains(i) || parts_.is_fixed(i) || text.size <= 0) continue;
            if (!is_beside(text)) visit(i, text);
        }
    }

    // The cell grows with what it holds, and its row with the longest cell.
    void plan_cell() {
        const double shift = change_.new_last_line - change_.old_last_line;
        double lowest = change_.old_last_line;
        double new_lowest = change_.new_last_line;
        for_each_other_text([&](std::size_t, const TextExtent& text) {
            const double middle = (text.start + text.end) / 2;
            const bool is_in_row = text.baseline >= cell_->bottom && text.baseline <= cell_->top &&
                                   middle >= table_.left && middle <= table_.right;
            if (!is_in_row) return;
            const bool follows = middle > cell_->left && middle < cell_->right &&
                                 text.baseline < change_.old_last_line - size_ / 2;
            lowest = std::min(lowest, text.baseline);
            new_lowest = std::min(new_lowest, text.baseline + (follows ? shift : 0));
        });
        in_cell_ = {change_.old_last_line - 0.25 * size_, shift};
        steps_.push_back({cell_->bottom + same_line, new_lowest - lowest});
    }

    // Lines of a list may have others beside them, as the rows of a table without rules.
    void plan_rows() {
        for (std::size_t i = 1; i < block_.lines.size(); ++i) {
            if (block_.flows_on(i - 1) || !change_.line_shifts[i]) continue;
            steps_.push_back({block_.lines[i].baseline + size_, *change_.line_shifts[i]});
        }
    }

    void plan_below() {
        // Other cells of the last row may reach lower, and the next row begins below them.
        double next = -unlimited;
        for_each_other_text([&](std::size_t, const TextExtent& text) {
            if (text.baseline < change_.old_last_line - size_ / 2 && stands_under(text))
                next = std::max(next, text.baseline);
        });
        double others = unlimited;
        for (const pdf::TextBlock& cell : page_.reading().blocks) {
            if (!cell.editable) continue;
            bool is_in_row = false;
            for (const std::uint64_t id : cell.object_ids) {
                const std::size_t index = page_.text_with_id(id);
                const TextExtent& text = parts_.texts()[index];
                if (own_texts_.contains(index) || parts_.is_fixed(index) || is_beside(text)) break;
                is_in_row |= std::ranges::any_of(block_.lines, [&](const BlockLine& line) {
                    return std::abs(line.baseline - text.baseline) < same_line;
                });
                if (is_in_row && text.baseline > next + same_line)
                    others = std::min(others, text.baseline);
            }
        }
        const double shift =
            std::min(change_.new_last_line, others) - std::min(change_.old_last_line, others);
        const double end = std::min(change_.old_last_line, others);
        steps_.push_back({end - 0.25 * size_, shift});
        // Below columns the page goes on under the longest.
        const std::optional<double> beside = parts_.lowest_beside();
        if (!beside || parts_.end_of_columns() == -unlimited) return;
        double lowest = end;
        for_each_other_text([&](std::size_t, const TextExtent& text) {
            if (text.baseline > parts_.end_of_columns()) lowest = std::min(lowest, text.baseline);
        });
        steps_.push_back({parts_.end_of_columns() + same_line,
                          std::min(lowest + shift, *beside) - std::min(lowest, *beside)});
    }

    double shift_at(double top) const {
        double shift = 0;
        for (const Step& step : steps_) {
            if (top <= step.top) shift = step.shift;
        }
        return shift;
    }

    bool is_in_cell(const Rect& place) const {
        return cell_ && place.left >= cell_->left && place.right <= cell_->right &&
               place.top <= in_cell_.top && place.bottom >= cell_->bottom + same_line;
    }

    double text_shift(const TextExtent& text) const {
        const Rect place{text.start, text.baseline, text.end, upper_edge(text)};
        return is_in_cell(place) ? in_cell_.shift : shift_at(place.top);
    }

    void read_rows() {
        for_each_other_text([&](std::size_t index, const TextExtent& text) {
            const double shift = text_shift(text);
            const bool is_blank = page_.read(page_.reading().text_ids[index]).run == nullptr;
            if (std::abs(shift) < least_change || is_blank) return;
            rows_.push_back({text.baseline, 0});
            reach_ = pdf::united(reach_, {text.start, text.baseline, text.end, upper_edge(text)});
            lowest_ = std::min(lowest_, text.baseline - 0.2 * text.size + shift);
        });
        std::ranges::sort(rows_, std::greater(), &Row::baseline);
        const auto rest = std::ranges::unique(rows_, [](const Row& a, const Row& b) {
            return std::abs(a.baseline - b.baseline) < same_line;
        });
        rows_.erase(rest.begin(), rest.end());
    }

    // On a full page the room between paragraphs gives way, and lines move together by less than
    // anybody sees: so it was set. The other way round, columns go on ending side by side.
    void make_room() {
        const double shift = change_.new_last_line - change_.old_last_line;
        const double lowest = std::min(lowest_, change_.new_last_line - 0.2 * size_);
        // Other edits may have taken room before.
        double lacking = parts_.foot_below(reach_) - lowest - page_.sunk();
        if (!rows_.empty()) {
            for (const pdfobj::PaintedShape& shape : page_.painting().shapes) {
                const Rect place = block_.from_page.bounds(shape.bounds);
                const double way = shift_of(place);
                if (way < 0 && is_seen(shape, place))
                    lacking = std::max(lacking, parts_.foot_below(place) - place.bottom - way);
            }
        }
        const bool grows = shift < -least_change;
        const bool is_full =
            !rows_.empty() && rows_.back().baseline < parts_.foot_below(reach_) + 5 * size_;
        const std::optional<double> beside = parts_.lowest_beside();
        const bool ended_together =
            !rows_.empty() && beside && std::abs(rows_.back().baseline - *beside) < 2;
        // The last line stays where it is if that can be had.
        const bool keeps_end = !cell_ && lacking <= -shift &&
                               ((grows && is_full) || ended_together) && ease(-shift, 0.5, 0.03);
        if (keeps_end) return;
        if (!grows || lacking <= 0) return page_.sink(shift);
        if (!ease(lacking, 0.6, 0.05))
            throw AppError("There is no room left on this page for so much text.");
        page_.sink(shift + lacking);
    }

    // Takes this much out of the gaps between the rows that move: of what they have more than
    // others, and of each. False when that is not enough.
    bool ease(double lacking, double part_of_more, double part_of_each) {
        if (rows_.empty()) return false;
        std::vector<double> gaps{change_.old_last_line - rows_[0].baseline};
        for (std::size_t i = 1; i < rows_.size(); ++i)
            gaps.push_back(rows_[i - 1].baseline - rows_[i].baseline);
        std::vector<double> sorted = gaps;
        std::ranges::sort(sorted);
        const double usual = std::max(sorted[sorted.size() / 4], size_);
        double sum = 0;
        for (std::size_t i = 0; i < gaps.size(); ++i) {
            double& gap = gaps[i];
            gap = is_filled(rows_[i].baseline, rows_[i].baseline + gap)
                      ? 0
                      : part_of_more * std::max(gap - 1.2 * usual, 0.0) + part_of_each * gap;
            sum += gap;
        }
        if (sum <= 0 || sum < std::abs(lacking)) return false;
        double eased = 0;
        for (std::size_t i = 0; i < gaps.size(); ++i)
            rows_[i].eased = eased += gaps[i] / sum * lacking;
        return true;
    }

    // Unlike a white ground.
    static bool is_seen(const pdfobj::PaintedShape& shape, const Rect& place) {
        return shape.name == "Do" || shape.line_width > 0 ||
               std::min(place.width(), place.height()) < 3;
    }

    // Tables and pictures keep their heights, and so do lines of which all was blacked out.
    bool is_filled(double below, double above) const {
        const double middle = (below + above) / 2;
        return std::ranges::any_of(page_.painting().shapes, [&](const pdfobj::PaintedShape& shape) {
            const Rect place = block_.from_page.bounds(shape.bounds);
            if (shift_of(place) == 0) return false;
            const bool reaches_over = place.bottom < middle && place.top > middle;
            const bool lies_between = place.bottom > below + 0.5 * size_ && place.top < above &&
                                      place.height() > 0.5 * size_;
            return (reaches_over && is_seen(shape, place)) || lies_between;
        });
    }

    double eased_at(double baseline) const {
        const auto row = std::ranges::min_element(
            rows_, {}, [&](const Row& other) { return std::abs(other.baseline - baseline); });
        return row == rows_.end() ? 0 : row->eased;
    }

    void move_texts() {
        for_each_other_text([&](std::size_t index, const TextExtent& text) {
            const double shift = text_shift(text);
            if (std::abs(shift) < least_change) return;
            page_.shift_text(index, block_.page_shift(0, shift + eased_at(text.baseline)));
        });
    }

    // Of what is drawn or lies on the page.
    double shift_of(const Rect& place) const {
        if (is_in_cell(place)) {
            // Lines to write on reach further than the texts that they belong to.
            const Rect begin{place.left, place.bottom, place.left, place.top};
            return parts_.is_beside(begin) ? 0 : in_cell_.shift;
        }
        const bool is_near =
            place.left <= reach_.right + size_ && place.right >= reach_.left - size_;
        if (!is_near || place.bottom < parts_.foot_below(place) || is_beside(place)) return 0;
        return shift_at(place.top);
    }

    double full_shift_of(const Rect& place) const {
        const double shift = shift_of(place);
        if (std::abs(shift) < least_change) return 0;
        return shift + eased_at((place.bottom + place.top) / 2 - 0.2 * size_);
    }

    // Frames and backgrounds grow with what they hold.
    std::optional<Matrix> stretched(const Rect& place) const {
        const Step& step = steps_.back();
        const bool holds_end = place.top > step.top && place.bottom < step.top;
        const bool is_page = place.height() > most_of_page * parts_.paper().height();
        if (!holds_end || is_page || place.bottom < parts_.foot_below(place) + 1)
            return std::nullopt;
        const bool is_around = place.left <= block_.left() + 1 && place.right >= block_.right() - 1;
        const bool is_of_table =
            cell_ && place.left >= table_.left - 2 && place.right <= table_.right + 2;
        if (!is_around && !is_of_table) return std::nullopt;
        constexpr double thickest_border = 5;
        if (place.height() < thickest_border) return Matrix{1, 0, 0, 1, 0, step.shift};
        const double factor = (place.height() - step.shift) / place.height();
        if (factor <= 0.1) return std::nullopt;
        return Matrix{1, 0, 0, factor, 0, place.top * (1 - factor)};
    }

    std::optional<Matrix> new_place(const Rect& bounds, bool can_stretch) const {
        const Rect place = block_.from_page.bounds(bounds);
        const double shift = full_shift_of(place);
        if (shift != 0) {
            const Point by = block_.page_shift(0, shift);
            return Matrix{1, 0, 0, 1, by.x, by.y};
        }
        const std::optional<Matrix> stretch = can_stretch ? stretched(place) : std::nullopt;
        if (!stretch) return std::nullopt;
        return block_.from_page.then(*stretch).then(block_.to_page);
    }

    // Tables reach further than their texts.
    void reach_shapes() {
        constexpr int most_passes = 8;
        bool grows = true;
        for (int pass = 0; grows && pass < most_passes; ++pass) {
            grows = false;
            for (const pdfobj::PaintedShape& shape : page_.painting().shapes) {
                const Rect place = block_.from_page.bounds(shape.bounds);
                const bool is_inside = place.left >= reach_.left && place.right <= reach_.right;
                if (is_inside || std::abs(shift_of(place)) < least_change) continue;
                reach_.left = std::min(reach_.left, place.left);
                reach_.right = std::max(reach_.right, place.right);
                grows = true;
            }
        }
    }

    void move_shapes() {
        static constexpr std::array pictures{"Do", "sh", "EI", "BI"};
        const pdfobj::PagePainting& painting = page_.painting();
        for (std::size_t i = 0; i < painting.shapes.size(); ++i) {
            if (change_.marks.contains(i)) continue;
            const pdfobj::PaintedShape& shape = painting.shapes[i];
            const bool is_path = std::ranges::find(pictures, shape.name) == pictures.end();
            if (const auto place = new_place(shape.bounds, is_path)) page_.place_shape(i, {*place});
        }
        for (std::size_t i = 0; i < painting.clips.size(); ++i) {
            if (const auto place = new_place(painting.clips[i].bounds, true))
                page_.place_clip(i, *place);
        }
    }

    EditedPage& page_;
    const BlockChange& change_;
    const BlockText& block_;
    const std::unordered_set<std::size_t>& own_texts_;
    const PageParts parts_;
    const double size_;
    std::optional<pdf::TableGrid::Cell> cell_;
    struct {
        double left = 0;
        double right = 0;
    } row_;  // as far as the rule below the cell goes
    Rect table_;
    Step in_cell_;
    std::vector<Step> steps_;  // from the top down
    Rect reach_;               // around the block and all texts that move
    std::vector<Row> rows_;    // from the top down
    double lowest_ = unlimited;
};

}  // namespace

static std::unordered_set<std::size_t> texts_of(const EditedPage& page, const TextEdit& edit) {
    std::unordered_set<std::size_t> texts;
    for (const std::uint64_t id : block_object_ids(edit))
        texts.insert(page.text_with_id(id));
    return texts;
}

void move_what_is_below(EditedPage& page, const TextEdit& edit, const BlockChange& change) {
    const std::unordered_set<std::size_t> own_texts = texts_of(page, edit);
    Below(page, change, own_texts).move();
}

std::optional<Rect> area_below(EditedPage& page, const TextEdit& edit) {
    BlockChange change;
    change.old_block = read_block(page, edit);
    change.old_last_line = change.old_block.lines.back().baseline;
    change.new_last_line = change.old_last_line - change.old_block.pitch();
    change.line_shifts.resize(change.old_block.lines.size());
    const std::unordered_set<std::size_t> own_texts = texts_of(page, edit);
    return Below(page, change, own_texts).area();
}

}  // namespace orvan::edit

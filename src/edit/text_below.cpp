#include "text_below.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <unordered_set>

#include "base/app_error.h"
#include "pdf/text/following_rows.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/structure/annotation_places.h"
#include "pdfobj/structure/page_frame.h"

namespace orvan::edit {

namespace {

constexpr double least_shift = 0.5;  // points
constexpr double unlimited = std::numeric_limits<double>::infinity();

bool is_picture(const pdfobj::PaintedShape& shape) {
    static constexpr std::array pictures{"Do", "sh", "EI", "BI"};
    return std::ranges::find(pictures, shape.name) != pictures.end();
}

// All lengths are those of the page turned for the block; shifts are negative downwards.
class Below {
  public:
    Below(EditedPage& page, const BlockChange& change)
        : page_(page),
          change_(change),
          block_(change.old_block),
          blocks_(page.reading().blocks),
          own_(page.read(page.reading().text_ids[block_.pieces[0].text]).block),
          paper_(block_.from_page.bounds(pdfobj::visible_box(page.page()))) {
        if (!own_) return;
        below_ = pdf::rows_below(blocks_, static_cast<std::size_t>(own_ - blocks_.data()));
        for (const double shift : below_.shifts(change.old_last_line, change.new_last_line)) {
            const std::size_t row = steps_.size();
            steps_.push_back({end_above(row), shift});
        }
        // What is drawn around the last text grows as well.
        if (steps_.empty()) steps_.push_back({end_of_row(), growth_of_row()});
        find_reach();
    }

    void move() {
        make_room();
        if (!moves()) return;
        for (std::size_t row = 0; row < below_.rows.size(); ++row) {
            for (const std::size_t block : below_.rows[row].blocks)
                page_.move_block(blocks_[block], block_.page_shift(0, steps_[row].shift));
        }
        move_shapes();
        move_annotations();
    }

    double first_shift() const { return steps_.empty() ? 0 : steps_.front().shift; }

    // Everything that moves, on the page.
    std::optional<Rect> area() const {
        if (!moves() || own_->place.foot >= steps_.front().top) return std::nullopt;
        const Edges& reach = steps_.back().reach;
        return block_.to_page.bounds(
            {reach.left, own_->place.foot, reach.right, steps_.front().top});
    }

  private:
    static constexpr double edge = 1;  // points around the rules of a table

    // What has its upper edge at or below `top` moves by this much.
    struct Step {
        double top = 0;
        double shift = 0;
        Edges reach{};  // as far as drawings belong to it
    };

    // As far as the longest of its cells.
    double growth_of_row() const {
        double others = unlimited;
        for (const pdf::TextBlock& other : blocks_) {
            if (&other != own_ && own_->place.row && other.place.row == own_->place.row)
                others = std::min<double>(others, other.place.lines.back().baseline);
        }
        return std::min(change_.new_last_line, others) - std::min(change_.old_last_line, others);
    }

    double end_of_row() const {
        if (own_->place.cell) return own_->place.cell->bottom + edge;
        return change_.old_last_line - below_letters();
    }

    // Where that ends which the row follows.
    double end_above(std::size_t row) const {
        const pdf::TextPlace& place = blocks_[below_.rows[row].blocks.front()].place;
        const pdf::TextPlace& above =
            row == 0 ? own_->place : blocks_[below_.rows[row - 1].blocks.front()].place;
        if (above.cell && above.cell != place.cell) return above.cell->bottom + edge;
        const double line = row == 0 ? change_.old_last_line : below_.rows[row - 1].bottom;
        return line - below_letters();
    }

    double below_letters() const { return 0.25 * block_.pieces[0].size; }

    bool moves() const {
        return std::ranges::any_of(
            steps_, [](const Step& step) { return std::abs(step.shift) >= least_shift; });
    }

    // Drawings belong to the texts that they are nearest to. Each row reaches as far as those above
    // it, and where a column would reach over others, only up to these.
    void find_reach() {
        std::unordered_set<const pdf::TextBlock*> following{own_};
        for (const pdf::FollowingRow& row : below_.rows) {
            for (const std::size_t block : row.blocks)
                following.insert(&blocks_[block]);
        }
        std::vector<Edges> others;
        for (const pdf::TextBlock& block : blocks_) {
            const std::vector<pdf::LinePlace>& lines = block.place.lines;
            const bool is_beside = lines.front().baseline > own_->place.foot &&
                                   lines.back().baseline < steps_.front().top;
            if (is_beside && !following.contains(&block)) others.push_back(edges_of(block));
        }
        Edges texts = block_.edges();
        Edges columns = texts;
        const auto add = [&](const pdf::TextBlock& block) {
            const pdf::TextPlace& place = block.place;
            texts = united(texts, edges_of(block));
            columns =
                united(columns, {(place.cell ? place.cell->left : place.column_left) - edge,
                                 (place.cell ? place.cell->right : place.column_right) + edge});
        };
        add(*own_);
        for (std::size_t row = 0; row < steps_.size(); ++row) {
            if (row < below_.rows.size()) {
                for (const std::size_t block : below_.rows[row].blocks)
                    add(blocks_[block]);
            }
            steps_[row].reach = reach_beside(others, texts, columns);
        }
    }

    static Edges edges_of(const pdf::TextBlock& block) {
        const std::vector<pdf::LinePlace>& lines = block.place.lines;
        return {std::ranges::min(lines, {}, &pdf::LinePlace::left).left,
                std::ranges::max(lines, {}, &pdf::LinePlace::right).right};
    }

    static Edges united(const Edges& a, const Edges& b) {
        return {std::min(a.left, b.left), std::max(a.right, b.right)};
    }

    Edges reach_beside(const std::vector<Edges>& others, const Edges& texts,
                       const Edges& columns) const {
        constexpr double part = 0.4;  // of the way to them: a rule in the middle stays
        Edges reach{paper_.left, paper_.right};
        for (const Edges& other : others) {
            if (other.left >= texts.right) {
                const double own = std::min(columns.right, other.left);
                reach.right = std::min(reach.right, own + part * (other.left - own));
            }
            if (other.right <= texts.left) {
                const double own = std::max(columns.left, other.right);
                reach.left = std::max(reach.left, own + part * (other.right - own));
            }
        }
        return reach;
    }

    // Where there is no room below any more, the gaps between paragraphs give way.
    void make_room() {
        const std::vector<pdf::FollowingRow>& rows = below_.rows;
        const double growth =
            steps_.empty() ? change_.new_last_line - change_.old_last_line : steps_.back().shift;
        if (!own_ || growth > -least_shift) return;
        const pdf::TextBlock& last = rows.empty() ? *own_ : blocks_[rows.back().blocks.front()];
        const double line = rows.empty() ? change_.old_last_line : rows.back().bottom;
        // Other edits may have taken room before.
        const Point way = page_.way_of(last);
        const double moved = block_.from_page.b * way.x + block_.from_page.d * way.y;
        const double lacking = std::min<double>(own_->place.foot, line) - (line + moved + growth);
        if (lacking <= 0) return;
        std::vector<double> gaps;
        double sum = 0;
        for (std::size_t row = 0; row < rows.size(); ++row)
            sum += gaps.emplace_back(spare_above(row));
        if (sum < lacking) throw AppError("There is no room left on this page for so much text.");
        double eased = 0;
        for (std::size_t row = 0; row < rows.size(); ++row)
            steps_[row].shift += eased += gaps[row] / sum * lacking;
    }

    // How much closer the row may come to what is above it. Tables keep their heights, and
    // pictures their places.
    double spare_above(std::size_t row) const {
        const double above = row == 0 ? change_.old_last_line : below_.rows[row - 1].bottom;
        const double below = below_.rows[row].top;
        const bool is_filled =
            std::ranges::any_of(page_.painting().shapes, [&](const pdfobj::PaintedShape& shape) {
                const Rect place = block_.from_page.bounds(shape.bounds);
                return is_in_reach(place, steps_[row]) && place.top < above && place.top > below;
            });
        const bool is_in_table = blocks_[below_.rows[row].blocks.front()].place.row.has_value();
        const double usual = 0.5 * block_.pieces[0].size;
        return is_filled || is_in_table ? 0 : std::max(above - below - usual, 0.0) / 2;
    }

    static bool is_in_reach(const Rect& place, const Step& step) {
        const double middle = (place.left + place.right) / 2;
        return middle > step.reach.left && middle < step.reach.right;
    }

    // Of what is drawn or lies on the page.
    double shift_of(const Rect& place) const {
        if (place.top < own_->place.foot) return 0;
        const Step* own = nullptr;
        for (const Step& step : steps_) {
            if (place.top <= step.top) own = &step;
        }
        return own && is_in_reach(place, *own) && std::abs(own->shift) >= least_shift ? own->shift
                                                                                      : 0;
    }

    // A mark to black out a part of a picture has to stay on it, wherever the text beside goes.
    Rect picture_under(const Rect& mark) const {
        const Point middle{(mark.left + mark.right) / 2, (mark.bottom + mark.top) / 2};
        std::optional<Rect> found;
        for (const pdfobj::PaintedShape& shape : page_.painting().shapes) {
            const Rect& place = shape.bounds;
            const bool is_under = place.left < middle.x && place.right > middle.x &&
                                  place.bottom < middle.y && place.top > middle.y;
            if (is_under && is_picture(shape) && (!found || place.width() < found->width()))
                found = place;
        }
        return found.value_or(mark);
    }

    // Frames and backgrounds grow with what they hold. Those of the whole page do not.
    std::optional<Matrix> stretched(const Rect& place) const {
        constexpr double most_of_page = 0.85;
        const double end = steps_.front().top;
        const double shift = steps_.front().shift;
        const auto [left, right] = block_.edges();
        const bool is_around = place.left < left + edge && place.right > right - edge;
        const bool holds =
            (is_around || (own_->place.cell && is_in_reach(place, steps_.front()))) &&
            place.top > end && place.bottom < end &&
            place.bottom > std::min<double>(own_->place.foot, end) &&
            place.height() < most_of_page * paper_.height();
        if (!holds || std::abs(shift) < least_shift || place.height() <= -shift)
            return std::nullopt;
        const double factor = (place.height() - shift) / place.height();
        return Matrix{1, 0, 0, factor, 0, place.top * (1 - factor)};
    }

    std::optional<Matrix> new_place(const Rect& bounds, bool can_stretch) const {
        const Rect place = block_.from_page.bounds(bounds);
        if (const double shift = shift_of(place); shift != 0) {
            const Point by = block_.page_shift(0, shift);
            return Matrix{1, 0, 0, 1, by.x, by.y};
        }
        const std::optional<Matrix> stretch = can_stretch ? stretched(place) : std::nullopt;
        if (!stretch) return std::nullopt;
        return block_.from_page.then(*stretch).then(block_.to_page);
    }

    void move_shapes() {
        const pdfobj::PagePainting& painting = page_.painting();
        for (std::size_t i = 0; i < painting.shapes.size(); ++i) {
            if (change_.marks.shapes.contains(i)) continue;
            const pdfobj::PaintedShape& shape = painting.shapes[i];
            if (const auto place = new_place(shape.bounds, !is_picture(shape)))
                page_.place_shape(i, {*place});
        }
        for (std::size_t i = 0; i < painting.clips.size(); ++i) {
            if (const auto place = new_place(painting.clips[i].bounds, true))
                page_.place_clip(i, *place);
        }
    }

    void move_annotations() {
        for (auto& [position, annotation, place] : pdfobj::placed_annotations(page_.page())) {
            if (change_.marks.annotations.contains(position)) continue;
            const bool is_mark = annotation.getKey("/Subtype").isNameAndEquals("/Redact");
            const Rect mover = is_mark ? picture_under(place) : place;
            const double shift = shift_of(block_.from_page.bounds(mover));
            if (shift == 0) continue;
            const Point by = block_.page_shift(0, shift);
            annotation.replaceKey(
                "/Rect", pdfobj::rect_array_object({place.left + by.x, place.bottom + by.y,
                                                    place.right + by.x, place.top + by.y}));
            pdfobj::move_points(annotation, by);
        }
    }

    EditedPage& page_;
    const BlockChange& change_;
    const BlockText& block_;
    const pdf::PageTextLayout& blocks_;
    const pdf::TextBlock* own_;  // none for a block that was empty
    pdf::FollowingRows below_;
    std::vector<Step> steps_;  // one for each row, from the top down
    const Rect paper_;
};

}  // namespace

void move_what_is_below(EditedPage& page, const BlockChange& change) {
    Below(page, change).move();
}

double shift_below(EditedPage& page, const BlockChange& change) {
    return Below(page, change).first_shift();
}

std::optional<Rect> area_below(EditedPage& page, const TextEdit& edit) {
    BlockChange change;
    change.old_block = read_block(page, edit);
    change.old_last_line = change.old_block.lines.back().baseline;
    change.new_last_line = change.old_last_line - change.old_block.pitch();
    return Below(page, change).area();
}

}  // namespace orvan::edit

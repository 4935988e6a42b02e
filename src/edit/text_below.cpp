#include "text_below.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>

#include "base/app_error.h"
#include "moved_annotations.h"
#include "shift_plan.h"

namespace orvan::edit {

namespace {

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
          parts_(page, block_, own_texts),
          plan_(page, change, own_texts, parts_),
          size_(block_.pieces[0].size) {
        if (plan_.begin()) read_rows();
    }

    void move() {
        make_room();
        if (!plan_.begin()) return;
        move_texts();
        reach_shapes();
        move_shapes();
        move_annotations(
            page_.page(), change_.marks.annotations,
            [&](QPDFObjectHandle annotation, const Rect& place) {
                const bool is_mark = annotation.getKey("/Subtype").isNameAndEquals("/Redact");
                const Rect mover = is_mark ? picture_under(place) : place;
                return block_.page_shift(0, full_shift_of(block_.from_page.bounds(mover)));
            });
    }

    // Everything that moves, on the page.
    std::optional<Rect> area() {
        const std::optional<double> top = plan_.begin();
        if (!top) return std::nullopt;
        reach_shapes();
        const Rect& reach = plan_.reach();
        const double bottom = parts_.foot_below(reach);
        if (bottom >= *top) return std::nullopt;
        return block_.to_page.bounds({reach.left, bottom, reach.right, *top});
    }

  private:
    void read_rows() {
        plan_.for_each_other_text([&](std::size_t index, const TextExtent& text) {
            const double shift = plan_.shift_of(text);
            const bool is_blank = page_.read(page_.reading().text_ids[index]).run == nullptr;
            if (std::abs(shift) < least_shift || is_blank) return;
            rows_.push_back({text.baseline, 0});
            plan_.reach_over(ShiftPlan::place_of(text));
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
        double lacking = parts_.foot_below(plan_.reach()) - lowest - page_.sunk();
        if (!rows_.empty()) {
            for (const pdfobj::PaintedShape& shape : page_.painting().shapes) {
                const Rect place = block_.from_page.bounds(shape.bounds);
                const double way = plan_.shift_of(place);
                if (way < 0 && is_seen(shape, place))
                    lacking = std::max(lacking, parts_.foot_below(place) - place.bottom - way);
            }
        }
        const bool grows = shift < -least_shift;
        const bool is_full =
            !rows_.empty() && rows_.back().baseline < parts_.foot_below(plan_.reach()) + 5 * size_;
        const std::optional<double> beside = parts_.lowest_beside();
        const bool ended_together =
            !rows_.empty() && beside && std::abs(rows_.back().baseline - *beside) < 2;
        // The last line stays where it is if that can be had.
        const bool keeps_end = !plan_.is_in_table() && lacking <= -shift &&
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

    static bool is_picture(const pdfobj::PaintedShape& shape) {
        static constexpr std::array pictures{"Do", "sh", "EI", "BI"};
        return std::ranges::find(pictures, shape.name) != pictures.end();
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
            if (plan_.shift_of(place) == 0) return false;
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
        plan_.for_each_other_text([&](std::size_t index, const TextExtent& text) {
            const double shift = plan_.shift_of(text);
            if (std::abs(shift) < least_shift) return;
            page_.shift_text(index, block_.page_shift(0, shift + eased_at(text.baseline)));
        });
    }

    // Of what is drawn or lies on the page.
    double full_shift_of(const Rect& place) const {
        const double shift = plan_.shift_of(place);
        if (std::abs(shift) < least_shift) return 0;
        return shift + eased_at((place.bottom + place.top) / 2 - 0.2 * size_);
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

    // Frames and backgrounds grow with what they hold.
    std::optional<Matrix> stretched(const Rect& place) const {
        if (!plan_.is_stretched(place)) return std::nullopt;
        constexpr double thickest_border = 5;
        const double shift = plan_.last_shift();
        if (place.height() < thickest_border) return Matrix{1, 0, 0, 1, 0, shift};
        const double factor = (place.height() - shift) / place.height();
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
                const Rect& reach = plan_.reach();
                const bool is_inside = place.left >= reach.left && place.right <= reach.right;
                if (is_inside || std::abs(plan_.shift_of(place)) < least_shift) continue;
                plan_.reach_over({place.left, reach.bottom, place.right, reach.top});
                grows = true;
            }
        }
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

    EditedPage& page_;
    const BlockChange& change_;
    const BlockText& block_;
    const PageParts parts_;
    ShiftPlan plan_;
    const double size_;
    std::vector<Row> rows_;  // from the top down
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

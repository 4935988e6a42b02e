#pragma once

#include <cmath>
#include <unordered_set>

#include "block_edit.h"
#include "page_parts.h"

namespace orvan::edit {

inline constexpr double least_shift = 0.5;  // points

// By how much each part of the page follows an edited block, as far as there is room. All lengths
// are those of the page turned for the block; shifts are negative downwards.
class ShiftPlan {
  public:
    // All must outlive this.
    ShiftPlan(EditedPage& page, const BlockChange& change,
              const std::unordered_set<std::size_t>& own_texts, const PageParts& parts);

    // The upper edge of the first thing that moves; none when nothing does.
    std::optional<double> begin() const;

    double shift_of(const TextExtent& text) const;
    double shift_of(const Rect& drawn) const;
    // Of what stands below the block and its table cell.
    double last_shift() const { return steps_.back().shift; }

    // Whether something drawn has to grow with the block, as it ends below it.
    bool is_stretched(const Rect& drawn) const;
    bool is_in_table() const { return cell_.has_value(); }

    // Around the block and all that is known to move.
    const Rect& reach() const { return reach_; }
    void reach_over(const Rect& place);

    // The texts that are neither the block's own nor fixed nor in a column beside it.
    template <typename Visit>
    void for_each_other_text(const Visit& visit) const {
        for (std::size_t i = 0; i < parts_.texts().size(); ++i) {
            const TextExtent& text = parts_.texts()[i];
            if (own_texts_.contains(i) || parts_.is_fixed(i) || text.size <= 0) continue;
            if (!is_beside(place_of(text))) visit(i, text);
        }
    }
    static Rect place_of(const TextExtent& text) {
        return {text.start, text.baseline, text.end, text.baseline + 0.7 * text.size};
    }

  private:
    // What has its upper edge at or below `top` moves by this much.
    struct Step {
        double top = 0;
        double shift = 0;
    };

    void find_cell();
    void plan_cell();
    void plan_rows();
    void plan_below();
    bool is_beside(const Rect& place) const;
    bool is_in_cell(const Rect& place) const;
    double shift_at(double top) const;

    EditedPage& page_;
    const BlockChange& change_;
    const BlockText& block_;
    const std::unordered_set<std::size_t>& own_texts_;
    const PageParts& parts_;
    const double size_;
    std::optional<pdf::TableGrid::Cell> cell_;
    struct {
        double left = 0;
        double right = 0;
    } row_;  // as far as the rule below the cell goes
    Rect table_;
    Step in_cell_;
    std::vector<Step> steps_;  // from the top down
    Rect reach_;
};

}  // namespace orvan::edit

/*
 * Works out how far the texts and drawings of a page move when an edited block gets longer or
 * shorter. The constructor looks for a table cell around the block, then fills steps_, either from
 * the table row or from the lines and what lies below. Each step gives a height and the shift that
 * holds from there down, until a later step replaces it. The shift_of methods and is_stretched
 * then read these steps for single texts and drawings. Heights grow upwards, so a negative shift
 * moves things down.
 */
#include "shift_plan.h"

#include <algorithm>
#include <limits>

#include "pdf/text/paragraphs.h"

namespace orvan::edit {

namespace {}  // namespace

// The block must have at least one piece and one line. find_cell goes first, because the choice of
// plan depends on cell_.
ShiftPlan::ShiftPlan(EditedPage& page, const BlockChange& change,
                     const std::unordered_set<std::size_t>& own_texts, const PageParts& parts)
    : page_(page),
      change_(change),
      block_(change.old_block),
      own_texts_(own_texts),
      parts_(parts),
      size_(block_.pieces[0].size),
      reach_{block_.left(), block_.lines.back().baseline, block_.right(),
             block_.lines.front().baseline} {
    find_cell();
    if (cell_) {
        plan_cell();
    } else {
        plan_rows();
        plan_below();
    }
}

void ShiftPlan::find_cell() {
    const bool is_upright = block_.from_page.a == 1 && block_.from_page.d == 1;
    const auto& table = page_.reading().table;
    // The middle runs from the top of the first line, taken as 0.7 of the size above its baseline,
    // to the old last line. With size 10 and baselines 700 and 676 it is 691.5.
    const Point middle{(block_.left() + block_.right()) / 2,
                       (block_.lines.front().baseline + size_ * 0.7 + change_.old_last_line) / 2};
    if (table && is_upright) cell_ = table->cell_at(middle);
    if (!cell_) return;
    row_ = {cell_->left, cell_->right};
    // A rule along the cell's bottom widens the row to the cells that share it. The places are
    // compared exactly, so a rule that is only close does not count.
    for (const pdf::TableGrid::Rule& rule : table->row_rules) {
        if (rule.place == cell_->bottom && rule.begin < cell_->right && rule.end > cell_->left)
            row_ = {rule.begin, rule.end};
    }
    table_ = {table->columns.front(), table->rows.front(), table->columns.back(),
              table->rows.back()};
}

// The columns of a table move together, and so does what follows it.
bool ShiftPlan::is_beside(const Rect& place) const {
    // What overlaps the row's width outside this cell is not beside the block, even if parts_ says
    // so, and therefore moves with the table.
    const bool is_of_table = cell_ && place.left < row_.right && place.right > row_.left;
    const bool is_in_same_cell = is_of_table && place.left >= cell_->left &&
                                 place.right <= cell_->right && place.bottom >= cell_->bottom;
    return (!is_of_table || is_in_same_cell) && parts_.is_beside(place);
}

// The cell grows with what it holds, and its row with the longest cell.
void ShiftPlan::plan_cell() {
    // The row moves by the change of its lowest baseline, not by that of the block. If the last
    // line goes from 600 to 588 and a neighbour's is at 590, the lowest goes from 590 to 588, and
    // what is below moves by only -2.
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
void ShiftPlan::plan_rows() {
    for (std::size_t i = 1; i < block_.lines.size(); ++i) {
        // A line that the one before flows on into gets no step of its own, nor does one without a
        // known shift.
        if (block_.flows_on(i - 1) || !change_.line_shifts[i]) continue;
        steps_.push_back({block_.lines[i].baseline + size_, *change_.line_shifts[i]});
    }
}

void ShiftPlan::plan_below() {
    // Other cells of the last row may reach lower, and the next row begins below them.
    double next = -unlimited;
    for_each_other_text([&](std::size_t, const TextExtent& text) {
        const bool stands_under = text.start < block_.right() && text.end > block_.left();
        if (text.baseline < change_.old_last_line - size_ / 2 && stands_under)
            next = std::max(next, text.baseline);
    });
    double others = unlimited;
    for (const pdf::TextBlock& cell : page_.reading().blocks) {
        if (!cell.editable) continue;
        bool is_in_row = false;
        // The order of the ids matters: texts count only from the first that shares a baseline
        // with the block, and a text that is its own, fixed or beside ends the search in this
        // cell.
        for (const std::uint64_t id : cell.object_ids) {
            const std::size_t index = page_.text_with_id(id);
            const TextExtent& text = parts_.texts()[index];
            if (own_texts_.contains(index) || parts_.is_fixed(index) || is_beside(place_of(text)))
                break;
            is_in_row |= std::ranges::any_of(block_.lines, [&](const BlockLine& line) {
                return std::abs(line.baseline - text.baseline) < same_line;
            });
            if (is_in_row && text.baseline > next + same_line)
                others = std::min(others, text.baseline);
        }
    }
    // A neighbour that reaches lower takes up part of the growth. With the last line going from
    // 600 to 588, a neighbour at 594 leaves a shift of -6, and one at 580 leaves none.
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
    // This step comes last, so below the columns it replaces the one above. With lowest at 300, a
    // shift of -12 and the text beside ending at 295, the page there moves by 288 - 295 = -7.
    steps_.push_back({parts_.end_of_columns() + same_line,
                      std::min(lowest + shift, *beside) - std::min(lowest, *beside)});
}

std::optional<double> ShiftPlan::begin() const {
    // Steps with too small a shift are passed over; without a larger one there is no beginning, as
    // nothing moves noticeably.
    const auto first = std::ranges::find_if(
        steps_, [](const Step& step) { return std::abs(step.shift) >= least_shift; });
    if (first == steps_.end()) return std::nullopt;
    return first->top;
}

double ShiftPlan::shift_at(double top) const {
    double shift = 0;
    for (const Step& step : steps_) {
        // The last step that matches wins, so the order of steps_ matters. With steps at 700 by
        // -12 and at 600 by -30, a top of 650 gives -12, 580 gives -30 and 710 gives 0.
        if (top <= step.top) shift = step.shift;
    }
    return shift;
}

bool ShiftPlan::is_in_cell(const Rect& place) const {
    // The margin above the bottom leaves out the cell's own lower rule, which moves with the row
    // instead.
    return cell_ && place.left >= cell_->left && place.right <= cell_->right &&
           place.top <= in_cell_.top && place.bottom >= cell_->bottom + same_line;
}

// Does not ask whether the text is beside the block or fixed; such a text would still get the
// shift of its height.
double ShiftPlan::shift_of(const TextExtent& text) const {
    const Rect place = place_of(text);
    return is_in_cell(place) ? in_cell_.shift : shift_at(place.top);
}

double ShiftPlan::shift_of(const Rect& drawn) const {
    if (is_in_cell(drawn)) {
        // Lines to write on reach further than the texts that they belong to.
        const Rect begin{drawn.left, drawn.bottom, drawn.left, drawn.top};
        return parts_.is_beside(begin) ? 0 : in_cell_.shift;
    }
    // Drawings must come within one letter size of reach_ sideways, so what reach_over has added
    // by then decides the answer.
    const bool is_near = drawn.left <= reach_.right + size_ && drawn.right >= reach_.left - size_;
    if (!is_near || drawn.bottom < parts_.foot_below(drawn) || is_beside(drawn)) return 0;
    return shift_at(drawn.top);
}

bool ShiftPlan::is_stretched(const Rect& drawn) const {
    // Both plans add at least one step, so there is a last one. A drawing is stretched only if it
    // begins above that height and ends below it.
    const double end = steps_.back().top;
    const bool is_page = drawn.height() > most_of_page * parts_.paper().height();
    if (drawn.top <= end || drawn.bottom >= end || is_page) return false;
    if (drawn.bottom < parts_.foot_below(drawn) + 1) return false;
    // Either it spans the block's width, as a frame does, or it lies within the table's sides, as
    // a rule between columns does. The small margins allow for lines drawn slightly off.
    const bool is_around = drawn.left <= block_.left() + 1 && drawn.right >= block_.right() - 1;
    return is_around || (cell_ && drawn.left >= table_.left - 2 && drawn.right <= table_.right + 2);
}

// Only widens the reach, so call it before asking for the shifts of drawings that depend on it.
void ShiftPlan::reach_over(const Rect& place) {
    reach_ = pdf::united(reach_, place);
}

}  // namespace orvan::edit

/*
 * Finds the rows of tables from the amounts in them, without any drawn lines. mark_table_rows
 * turns stacked figures into steps, which are pairs of baselines, so that columns with different
 * numbers of lines can be compared. A ColumnRows then gathers, for one column, where the steps of
 * the columns beside it and its own let rows begin. Nothing is written to the lines until mark(),
 * so what was gathered from other columns can still be dropped when the column proves to be
 * running text.
 */
#include "table_rows.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace orvan::pdf {

namespace {

using Column = std::vector<TextLine*>;

// A line past the end is no figure, so steps_of can ask for the one after the last.
bool is_figure(const Column& column, std::size_t line) {
    return line < column.size() && column[line]->shape.content == LineContent::Figure;
}

// Two lines of a column that stand in different rows, as no sentence leads from one to the other.
struct Step {
    double above = 0;  // their baselines
    double below = 0;
};

// Amounts below each other, with the words above and below them.
std::vector<Step> steps_of(const Column& column) {
    std::vector<Step> steps;
    for (std::size_t i = 1; i < column.size(); ++i) {
        // Words, figure, figure, words give three steps: above, between and below the amounts. A
        // single figure among words gives none.
        const bool are_amounts = is_figure(column, i - 1) && is_figure(column, i);
        const bool is_above_them = is_figure(column, i) && is_figure(column, i + 1);
        const bool is_below_them = i >= 2 && is_figure(column, i - 1) && is_figure(column, i - 2);
        if (are_amounts || is_above_them || is_below_them)
            steps.push_back({column[i - 1]->shape.baseline, column[i]->shape.baseline});
    }
    return steps;
}

// Lines below each other, and what the amounts in them and beside them tell about their rows.
class ColumnRows {
  public:
    explicit ColumnRows(const Column& lines) : lines_(lines), is_in_table_(lines.size()) {
        for (const TextLine* line : lines)
            edge_ = std::max(edge_, line->shape.right);
    }

    // Needs at least one line, as bottom() and size() do; mark_table_rows passes over columns with
    // fewer than two.
    double top() const { return lines_.front()->shape.baseline; }
    double bottom() const { return lines_.back()->shape.baseline; }

    // Whether most rows of the amounts have a line here.
    bool shares(const std::vector<Step>& steps) const {
        std::size_t count = 0;
        std::size_t shared = 0;
        for (const Step& step : steps) {
            // Steps that lie wholly above or below this column count neither for nor against it.
            // Of four that remain, two with a line at both ends are enough.
            if (step.below > top() + size() || step.above < bottom() - size()) continue;
            ++count;
            shared += has_line_at(step.above) && has_line_at(step.below);
        }
        return count > 0 && 2 * shared >= count;
    }

    void add(const std::vector<Step>& steps) {
        for (const Step& step : steps)
            add(step);
    }

    // Sentences go on through the rows of others.
    bool is_running_text() const {
        const auto going_on = std::ranges::count_if(
            begins_, [&](std::size_t line) { return goes_on(line - 1, line); });
        return 2 * static_cast<std::size_t>(going_on) > begins_.size();
    }

    void clear() {
        begins_.clear();
        is_in_table_.assign(lines_.size(), false);
    }

    void mark() const {
        for (const std::size_t line : begins_)
            lines_[line]->begins_row = true;
        // Goes from the top down because the mark on the line above decides about the next. Below
        // the table, lines that go on become cells one after another, until one that does not go
        // on begins something new and ends the chain.
        for (std::size_t line = 0; line < lines_.size(); ++line) {
            if (is_in_table_[line]) {
                lines_[line]->is_cell = true;
                if (line > 0 && !is_in_table_[line - 1] && !goes_on(line - 1, line))
                    lines_[line]->begins_row = true;
            } else if (line > 0 && lines_[line - 1]->is_cell) {
                // The last row may have further lines, and below it the page goes on.
                const bool is_of_row = goes_on(line - 1, line);
                (is_of_row ? lines_[line]->is_cell : lines_[line]->begins_row) = true;
            }
        }
    }

  private:
    double size() const { return lines_.front()->shape.size; }

    // The first line at or below a place.
    std::size_t find(double baseline) const {
        // Baselines fall along the column, hence std::greater. With size 10 and baselines 700, 688
        // and 676, a place of 686 finds 688, as the limit is 688.5, but 684 finds 676. The result
        // is the number of lines when none is low enough.
        const auto line = std::ranges::lower_bound(
            lines_, baseline + 0.25 * size(), std::greater(),
            [](const TextLine* other) { return other->shape.baseline; });
        return static_cast<std::size_t>(line - lines_.begin());
    }

    bool has_line_at(double baseline) const {
        const std::size_t line = find(baseline);
        return line < lines_.size() &&
               std::abs(lines_[line]->shape.baseline - baseline) < 0.25 * size();
    }

    bool goes_on(std::size_t above, std::size_t below) const {
        const LineShape& line = lines_[above]->shape;
        const LineShape& next = lines_[below]->shape;
        return line.flows_into(next, edge_) && !line.ends_sentence && !next.begins_large &&
               next.content == LineContent::Words;
    }

    // A row may have several lines: the next one begins where a sentence ends, or below the widest
    // gap.
    void add(const Step& step) {
        std::size_t first = find(step.above);
        // With no line at the upper baseline, the row above may have begun higher up, so the
        // search starts from the line before.
        if (!has_line_at(step.above) && first > 0) --first;
        const std::size_t last = find(step.below);
        // Without two different lines there is no place where a row could begin.
        if (first >= last || last >= lines_.size()) return;
        std::size_t best = first + 1;
        double widest = 0;
        for (std::size_t line = first + 1; line <= last; ++line) {
            const double gap = lines_[line - 1]->shape.baseline - lines_[line]->shape.baseline;
            const bool is_going_on = goes_on(line - 1, line);
            const bool best_goes_on = goes_on(best - 1, best);
            // A line that does not go on from the one above beats one that does, whatever the
            // gaps. Between equals the wider gap wins, and a later one that comes within 5% of the
            // widest is taken too: after gaps of 12 and 12 the second is best, after 20 and 12 the
            // first.
            if (best_goes_on == is_going_on ? gap > 0.95 * widest : best_goes_on) best = line;
            widest = std::max(widest, gap);
        }
        begins_.push_back(best);
        std::fill(is_in_table_.begin() + static_cast<std::ptrdiff_t>(first),
                  is_in_table_.begin() + static_cast<std::ptrdiff_t>(last) + 1, true);
    }

    const Column& lines_;
    double edge_ = -std::numeric_limits<double>::infinity();
    std::vector<std::size_t> begins_;
    std::vector<bool> is_in_table_;
};

}  // namespace

bool mark_table_rows(const std::vector<Column>& columns) {
    struct Amounts {
        const Column* column;
        std::vector<Step> steps;
    };
    std::vector<Amounts> tables;
    for (const Column& column : columns) {
        std::vector<Step> steps = steps_of(column);
        if (!steps.empty()) tables.push_back({&column, std::move(steps)});
    }
    if (tables.empty()) return false;
    for (const Column& column : columns) {
        if (column.size() < 2) continue;
        ColumnRows rows(column);
        for (const auto& [amounts, steps] : tables) {
            // Steps run from the top down, so the first and the last tell how far the amounts
            // reach. Columns that share no height with them are not beside them.
            const bool is_beside = amounts != &column && steps.front().above >= rows.bottom() &&
                                   steps.back().below <= rows.top();
            if (is_beside && rows.shares(steps)) rows.add(steps);
        }
        // The order matters: only rows taken from other columns are judged and dropped here. The
        // column's own amounts are added afterwards and hold even if the rest is running text.
        if (rows.is_running_text()) rows.clear();
        for (const auto& [amounts, steps] : tables) {
            if (amounts == &column) rows.add(steps);
        }
        rows.mark();
    }
    return true;
}

}  // namespace orvan::pdf

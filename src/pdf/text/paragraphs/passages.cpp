/*
 * Stacks the lines of each cell below each other and hands every stack on as a passage. Stacks
 * hold numbers of lines, not the lines themselves, so that the lines stay in place while
 * mark_table_rows marks them through pointers. Cells in which it marked the beginning of a row are
 * stacked a second time, now with those marks to part them. After that, rows of names and what is
 * said of them are split, and only then are the lines moved out. The lines must come from the top
 * down, with those of one row next to each other.
 */
#include <algorithm>

#include "paragraphs.h"

namespace orvan::pdf {

namespace {

// Whether a line is drawn between them. The rules are level, from the bottom up.
bool are_parted(const TextLine& above, const TextLine& below, const std::vector<Rect>& rules) {
    // Only rules in the white between the two lines count. At size 10 with baselines at 100 and
    // 80, a rule must have its bottom at 85 or higher and its top below 99.
    const double begin = below.shape.baseline + 0.5 * below.shape.size;
    const double end = above.shape.baseline - 0.1 * above.shape.size;
    const double narrower = std::min(above.band.width(), below.band.width());
    // The binary search needs the rules sorted by their bottom, which group_passages does before
    // any stacking.
    for (auto rule = std::ranges::lower_bound(rules, begin, {}, &Rect::bottom);
         rule != rules.end() && rule->top < end; ++rule) {
        // A rule that stays within the width of the upper line, give or take 1, belongs to that
        // line and parts nothing.
        const bool is_underline =
            rule->left > above.band.left - 1 && rule->right < above.band.right + 1;
        // The rule has to run along both lines: with widths of 200 and 80, along more than 40 of
        // each.
        if (!is_underline && rule->intersected(above.band).width() > 0.5 * narrower &&
            rule->intersected(below.band).width() > 0.5 * narrower)
            return true;
    }
    return false;
}

// Lines below each other, by their numbers.
struct Stack {
    // Holds at least one number whenever it is read: front() and back() are called without a
    // check.
    std::vector<std::size_t> lines;
    Rect bounds;
    // Set by run() and not taken back. A covered stack still takes lines at the usual distance,
    // but none further down.
    bool is_covered = false;  // something else stands right below it
};

// Refers to the lines and rules of its caller, which must outlive it. The lines may be marked
// between two objects, but not moved or reordered while their numbers are in use.
class Stacking {
  public:
    Stacking(const std::vector<TextLine>& lines, const std::vector<Rect>& rules)
        : lines_(lines), rules_(rules) {}

    // Splits each stack wherever a line is in another row than the piece before it. The pieces
    // keep the bounds of the whole stack, because goes_on measures against the edge of the column
    // and not of one row.
    void part_rows(std::vector<Stack>& stacks) const {
        std::vector<Stack> parted;
        for (const Stack& stack : stacks) {
            for (const std::size_t line : stack.lines) {
                // The first line opens a piece without asking are_in_rows, which would otherwise
                // look at the last line of another stack, or at none at all.
                if (line == stack.lines.front() || are_in_rows(stack, parted.back().lines, line))
                    parted.push_back({{}, stack.bounds});
                parted.back().lines.push_back(line);
            }
        }
        stacks = std::move(parted);
    }

    std::vector<Stack> run() {
        for (std::size_t i = 0; i < lines_.size(); ++i) {
            const Rect& band = lines_[i].band;
            Stack* stack = find_stack(i);
            // Marked only after the stack was chosen, so that a line does not cover a stack before
            // it was itself compared with it. When no stack was found, all that share width with
            // the line are covered.
            for (Stack& other : stacks_)
                other.is_covered |= &other != stack && other.bounds.intersected(band).width() > 0;
            if (stack) {
                stack->bounds = united(stack->bounds, band);
                stack->lines.push_back(i);
            } else {
                stacks_.push_back({{i}, band});
            }
        }
        // Gives the stacks away, so each object is good for one run.
        return std::move(stacks_);
    }

  private:
    static constexpr double widest_distance = 3.3;  // from baseline to baseline, in type sizes

    double distance(std::size_t above, std::size_t below) const {
        return lines_[above].shape.baseline - lines_[below].shape.baseline;
    }

    // The edge is that of the whole stack, turned for lines read from right to left: whether a
    // line is full shows only against the widest reach of its column.
    bool goes_on(const Stack& stack, std::size_t above, std::size_t below) const {
        const LineShape& line = lines_[above].shape;
        const double edge =
            Edges{stack.bounds.left, stack.bounds.right}.turned(lines_[above].right_to_left).right;
        return line.is_long() && line.flows_into(lines_[below].shape, edge);
    }

    // Outside of tables, names and what is said of each beside them end in colons, or stand further
    // apart than the lines of a text: each is in a row of its own.
    bool are_in_rows(const Stack& stack, const std::vector<std::size_t>& row,
                     std::size_t below) const {
        constexpr double least_distance = 1.5;  // type sizes
        const TextLine& line = lines_[below];
        const std::size_t above = row.back();
        // A line also counts when its direct neighbour in the row does: what stands beside a name
        // ending in a colon is treated like the name itself.
        const auto are_both = [&](auto is_so) {
            return (is_so(lines_[above]) || any_beside(above, is_so)) &&
                   (is_so(line) || any_beside(below, is_so));
        };
        const auto is_name = [](const TextLine& text) { return text.shape.last == ':'; };
        const auto is_short = [](const TextLine& text) { return !text.shape.is_long(); };
        const auto has_others = [&](std::size_t other) {
            return any_beside(other, [](const TextLine&) { return true; });
        };
        // Both lines need something beside them, for the upper one anywhere in its piece. Without
        // colons, baselines 16 apart at size 10 exceed the limit of 15, and then the lines part if
        // both sides have something short or the text does not go on.
        return !line.is_cell && !line.is_rest_of_cell && std::ranges::any_of(row, has_others) &&
               has_others(below) &&
               (are_both(is_name) || (distance(above, below) > least_distance * line.shape.size &&
                                      (are_both(is_short) || !goes_on(stack, above, below))));
    }

    bool is_next_line(const Stack& stack, std::size_t below) const {
        const TextLine& line = lines_[below];
        const std::size_t above = stack.lines.back();
        if (line.begins_row) return false;
        const LineShape& before = lines_[above].shape;
        if (are_parted(lines_[above], line, rules_)) return false;
        // A number in front begins something new only after a finished sentence; otherwise the
        // line may just continue beside a figure.
        if (before.ends_sentence && has_number(below)) return false;
        // A line that plainly continues a sentence is let off the test for columns.
        const bool is_in_sentence = line.shape.begins_small && !before.ends_sentence;
        if (!is_in_sentence &&
            (reaches_over_others(above, below) || reaches_over_others(below, above)))
            return false;
        // Compared with the first line of the stack, not the last, so that small differences
        // cannot add up from line to line.
        const double size = lines_[stack.lines.front()].shape.size;
        if (!are_of_one_size(line.shape.size, size)) return false;
        // Narrowly set lines reach into each other.
        if (stack.bounds.bottom - line.band.top < -0.45 * line.band.height() - 1) return false;
        // White up to 1.3 times the height or size is enough by itself: 15.6 for a band 12 high.
        // Beyond that, the stack must be uncovered, the baselines less than 33 apart at size 10,
        // and the text must go on.
        const double white = lines_[above].band.bottom - line.band.top;
        if (white <= 1.3 * std::max(line.band.height(), line.shape.size)) return true;
        return !stack.is_covered && distance(above, below) < widest_distance * size &&
               goes_on(stack, above, below);
    }

    // Whether the row of the line has others for which this holds.
    bool any_beside(std::size_t line, auto holds) const {
        // Looks only at the neighbours in the list. The test against size() covers the last line,
        // and the one for line > 0 keeps the unsigned number from wrapping around.
        const auto is_beside = [&](std::size_t other) {
            return other < lines_.size() && lines_[other].row == lines_[line].row &&
                   holds(lines_[other]);
        };
        return is_beside(line + 1) || (line > 0 && is_beside(line - 1));
    }

    // Forms and laws number what they say, often at some distance in front of it.
    bool has_number(std::size_t line) const {
        // At size 10, a figure counts as a number when it is narrower than 20 and ends before the
        // line begins.
        return any_beside(line, [&](const TextLine& beside) {
            const LineShape& number = beside.shape;
            return number.right <= lines_[line].shape.left &&
                   number.content == LineContent::Figure && number.width() < 2 * number.size;
        });
    }

    // Where one line reaches over what stands beside another, columns begin or end.
    bool reaches_over_others(std::size_t line, std::size_t other) const {
        return any_beside(other, [&](const TextLine& beside) {
            return lines_[line].band.intersected(beside.band).width() > 0;
        });
    }

    // The stack that the line goes on with. Columns are side by side, so that there are several to
    // choose from.
    Stack* find_stack(std::size_t index) {
        const TextLine& line = lines_[index];
        if (line.shape.begins_bullet) return nullptr;
        Stack* best = nullptr;
        double most_shared = 0;
        for (Stack& candidate : stacks_) {
            const Rect& band = candidate.bounds;
            const double shared = band.intersected(line.band).width();
            // Sharing a fifth of the narrower width or less is taken for chance. Among the rest
            // the widest overlap wins, and of equal ones the later stack.
            if (shared <= 0.2 * std::min(band.width(), line.band.width())) continue;
            if (shared < most_shared || !is_next_line(candidate, index)) continue;
            best = &candidate;
            most_shared = shared;
        }
        return best;
    }

    const std::vector<TextLine>& lines_;
    const std::vector<Rect>& rules_;
    std::vector<Stack> stacks_;
};

}  // namespace

std::vector<Passage> group_passages(std::vector<std::vector<TextLine>> cells,
                                    std::vector<Rect> rules) {
    // Keeps only rules wider than high and sorts them, as are_parted expects.
    std::erase_if(rules, [](const Rect& rule) { return rule.width() <= rule.height(); });
    std::ranges::sort(rules, {}, &Rect::bottom);
    std::vector<std::vector<Stack>> stacks;
    std::vector<std::vector<TextLine*>> columns;
    for (std::vector<TextLine>& lines : cells) {
        // Entry by entry, `stacks` matches `cells`; the loop that builds the passages relies on
        // it.
        for (const Stack& stack : stacks.emplace_back(Stacking(lines, rules).run())) {
            std::vector<TextLine*>& column = columns.emplace_back();
            for (const std::size_t line : stack.lines)
                column.push_back(&lines[line]);
        }
    }
    mark_table_rows(columns);
    std::vector<Passage> passages;
    for (std::size_t cell = 0; cell < cells.size(); ++cell) {
        std::vector<TextLine>& lines = cells[cell];
        // The first stacking ran before the marks were set. Where a row begins, is_next_line now
        // refuses to go on, so the old stacks no longer hold.
        if (std::ranges::any_of(lines, &TextLine::begins_row))
            stacks[cell] = Stacking(lines, rules).run();
        Stacking(lines, rules).part_rows(stacks[cell]);
        for (const Stack& stack : stacks[cell]) {
            Passage& passage = passages.emplace_back();
            // Each number is in exactly one stack, so no line is moved twice.
            for (const std::size_t line : stack.lines)
                passage.push_back(std::move(lines[line]));
        }
    }
    return passages;
}

}  // namespace orvan::pdf

/*
 * Groups the texts of a page into passages in three steps. RowFinder collects texts that overlap
 * in height into rows, the rows are cut into lines at wide gaps and at the gutters of columns, and
 * Stacking puts lines below each other. Stacking goes over the lines twice: first to learn which
 * wide distances running text keeps to, then to decide with that knowledge. Texts are moved from
 * step to step, while stacks hold only numbers of lines. Each step relies on the order that the
 * sorting in group_passages has made.
 */
#include <algorithm>
#include <cmath>
#include <map>
#include <optional>

#include "base/unicode.h"
#include "line_shape.h"
#include "reading_direction.h"
#include "text_style.h"

namespace orvan::pdf {

namespace {

// Texts side by side, from one edge of the page to the other.
struct Row {
    // Encloses all texts of the row and grows with each, so a tall text widens what later texts
    // can lie on.
    Rect band;
    std::vector<PlacedText> texts;
};

// Finds the first row that a text lies on without looking at all of them: rows are listed by the
// strips of the page that they reach into.
class RowFinder {
  public:
    // Needs at least one text, since the first sets the starting values; group_passages returns
    // early without any.
    explicit RowFinder(const std::vector<PlacedText>& texts) {
        bottom_ = texts.front().bounds.bottom;
        double top = texts.front().bounds.top;
        for (const PlacedText& text : texts) {
            bottom_ = std::min(bottom_, text.bounds.bottom);
            top = std::max(top, text.bounds.top);
        }
        // Texts from 40 to 808 give strips 0.75 high. The lower limit keeps strip_of from dividing
        // by zero when all texts are flat and on one height.
        strip_height_ = std::max((top - bottom_) / strip_count, 1e-6);
    }

    std::vector<Row> take() { return std::move(rows_); }

    // Puts the text into the first row it lies on, or into a new one, and keeps the list of strips
    // in step with the row's band.
    void add(PlacedText text) {
        const Rect bounds = text.bounds;
        const std::optional<std::size_t> found = find(bounds);
        const std::size_t row = found.value_or(rows_.size());
        if (!found) rows_.push_back({bounds, {}});
        // The old band is kept because the union may reach into further strips. Only those get the
        // row's number, so that no strip lists a row twice.
        const Rect before = rows_[row].band;
        rows_[row].band = united(before, bounds);
        rows_[row].texts.push_back(std::move(text));
        for (std::size_t strip = strip_of(rows_[row].band.bottom);
             strip <= strip_of(rows_[row].band.top); ++strip) {
            const bool is_listed =
                found && strip >= strip_of(before.bottom) && strip <= strip_of(before.top);
            if (!is_listed) strips_[strip].push_back(row);
        }
    }

  private:
    static constexpr std::size_t strip_count = 1024;

    // The topmost edge would come out as strip 1024, one past the last, and is held at 1023.
    std::size_t strip_of(double y) const {
        return static_cast<std::size_t>(
            std::clamp((y - bottom_) / strip_height_, 0.0, double{strip_count - 1}));
    }

    std::optional<std::size_t> find(const Rect& bounds) const {
        std::optional<std::size_t> first;
        for (std::size_t strip = strip_of(bounds.bottom); strip <= strip_of(bounds.top); ++strip) {
            // Row numbers are not sorted within a strip, as a row may grow into it late. So the
            // search goes through all of them and skips those that could not improve on the one
            // found.
            for (const std::size_t row : strips_[strip]) {
                if (first && row >= *first) continue;
                const Rect& band = rows_[row].band;
                const double overlap =
                    std::min(band.top, bounds.top) - std::max(band.bottom, bounds.bottom);
                // Measured by the lower of the two: a text 10 high must share at least 4.5 with a
                // row 20 high.
                if (overlap >= 0.45 * std::min(band.height(), bounds.height())) first = row;
            }
        }
        return first;
    }

    double bottom_;
    double strip_height_;
    std::vector<Row> rows_;
    std::vector<std::vector<std::size_t>> strips_{strip_count};
};

// From left to right as it comes; into reading order when the line is read the other way.
void order_line(TextLine& line) {
    std::vector<PlacedText>& texts = line.texts;
    line.right_to_left = read_right_to_left(texts);
    if (!line.right_to_left) return;
    const auto reads_back = [](const PlacedText& text) { return text.right_to_left; };
    std::ranges::reverse(texts);
    // Reversing the line also turned round the texts that read from left to right, so each run of
    // them is turned back. With A and B read from right to left, A 1 2 B becomes B 2 1 A and then
    // B 1 2 A.
    for (auto first = texts.begin(); first != texts.end();) {
        const auto end = std::find_if(first, texts.end(), reads_back);
        std::reverse(first, end);
        first = end == texts.end() ? end : std::next(end);
    }
}

// Where columns begin that stand close to their neighbours: row after row, something begins there
// behind a gap.
class Gutters {
  public:
    // Counts how often a text begins behind a gap, by its left edge rounded to whole units. The
    // rows must already be sorted from left to right, as each text is compared with the one before
    // it.
    explicit Gutters(const std::vector<Row>& rows) {
        for (const Row& row : rows) {
            for (std::size_t i = 1; i < row.texts.size(); ++i) {
                if (is_gap(row.texts[i - 1].bounds, row.texts[i].bounds))
                    ++begins_[std::lround(row.texts[i].bounds.left)];
            }
        }
    }

    // `line` is what stands before the gap: too short, it is the number of a list's entry.
    bool is_between(const Rect& line, const Rect& before, const Rect& next) const {
        // With a next text 10 high, what stands before must be at least 100 wide.
        if (!is_gap(before, next) || line.width() < 10 * next.height()) return false;
        int rows = 0;
        const long place = std::lround(next.left);
        // Edges one unit to either side count too, so that rounding does not split a column: for
        // 300, those from 299 to 301.
        for (auto i = begins_.lower_bound(place - 1); i != begins_.end() && i->first <= place + 1;
             ++i)
            rows += i->second;
        // The gap in question was counted itself, so three more are needed.
        return rows >= 4;
    }

  private:
    // Between texts 10 high, more than 8 is a gap. That is less than half of what parts lines
    // without the help of a gutter.
    static bool is_gap(const Rect& before, const Rect& next) {
        return next.left - before.right > 0.8 * std::max(before.height(), next.height());
    }

    std::map<long, int> begins_;
};

// The row's texts go from left to right.
void cut_into_lines(Row row, std::size_t index, const Gutters& gutters,
                    std::vector<TextLine>& lines) {
    // `lines` already holds those of earlier rows; this tells where the lines of this row begin.
    const std::size_t first = lines.size();
    Rect before;
    for (PlacedText& text : row.texts) {
        const Rect bounds = text.bounds;
        // Between texts 10 high, a gap of more than 17.5 begins a new line by itself.
        const double widest_gap = 1.75 * std::max(before.height(), bounds.height());
        // The first test comes first for a reason: for the first text of a row, `before` is not
        // set yet, and `lines` may be empty.
        const bool is_new = lines.size() == first || bounds.left - before.right > widest_gap ||
                            gutters.is_between(lines.back().band, before, bounds);
        if (is_new) {
            lines.push_back({.band = bounds, .size = text.run.size, .row = index});
        }
        TextLine& line = lines.back();
        line.band = united(line.band, bounds);
        line.size = std::max(line.size, text.run.size);
        line.texts.push_back(std::move(text));
        before = bounds;
    }
    // Done only now, because the cutting needs the texts from left to right.
    for (std::size_t i = first; i < lines.size(); ++i)
        order_line(lines[i]);
}

bool opens_with_bullet(const TextLine& line) {
    const TextRun& run = line.texts.front().run;
    const std::u32string text = code_points(trimmed(run.text));
    if (text.empty()) return false;
    constexpr std::u32string_view bullets = U"\u2022\u2023\u00B7\u25AA\uF0B7\u25CF";
    // Besides the known signs, one or two characters in a symbol font count, whatever they are.
    return bullets.find(text.front()) != bullets.npos ||
           (text.size() < 3 && is_symbol_font_name(run.font_name));
}

// Zero, not negative, for what stands side by side.
double shared_width(const Rect& a, const Rect& b) {
    return std::max(0.0, std::min(a.right, b.right) - std::max(a.left, b.left));
}

// Puts lines below each other, by their numbers.
class Stacking {
  public:
    struct Stack {
        std::vector<std::size_t> lines;
        Rect bounds;
        bool is_covered = false;  // something else stands right below it
    };

    // Shapes have the same numbers as their lines. `highest_` is the greatest height or size on
    // the page and limits how long stacks stay open.
    explicit Stacking(const std::vector<TextLine>& lines) : lines_(lines) {
        for (const TextLine& line : lines) {
            shapes_.emplace_back(line);
            highest_ = std::max({highest_, line.band.height(), std::abs(double{line.size})});
        }
    }

    std::vector<Stack> run() {
        // Text in wide lines is told from rows of single lines by going on from line to line, again
        // and again at the same distance.
        takes_all_distances_ = true;
        for (const Stack& stack : stack_lines()) {
            // Stacks with ragged ends may be lists or tables, so their distances are no evidence
            // of running text.
            if (!has_common_edge(stack)) continue;
            for (std::size_t i = 1; i < stack.lines.size(); ++i) {
                const std::size_t above = stack.lines[i - 1];
                const std::size_t below = stack.lines[i];
                if (is_far_below(stack.lines[i - 1], below) && goes_on(stack, above, below))
                    wide_distances_.push_back(distance(above, below));
            }
        }
        // is_usual searches by halves and needs them sorted.
        std::ranges::sort(wide_distances_);
        takes_all_distances_ = false;
        return stack_lines();
    }

  private:
    static constexpr double widest_distance = 3.3;  // from baseline to baseline, in type sizes

    double distance(std::size_t above, std::size_t below) const {
        return shapes_[above].baseline - shapes_[below].baseline;
    }

    bool is_far_below(std::size_t above, std::size_t below) const {
        const TextLine& line = lines_[below];
        return lines_[above].band.bottom - line.band.top >
               1.3 * std::max(line.band.height(), std::abs(double{line.size}));
    }

    // At least two lines, and no fewer than half, must end within four type sizes of the right
    // edge: three lines out of five.
    bool has_common_edge(const Stack& stack) const {
        const auto reaches = [&](std::size_t line) {
            return stack.bounds.right - lines_[line].band.right < 4 * std::abs(lines_[line].size);
        };
        const auto count = std::ranges::count_if(stack.lines, reaches);
        return count >= 2 && 2 * count >= std::ssize(stack.lines);
    }

    bool goes_on(const Stack& stack, std::size_t above, std::size_t below) const {
        const LineShape& line = shapes_[above];
        constexpr double shortest = 12;  // in type sizes: below this it is no text but a table
        // For lines read from right to left, the left edge with its sign changed takes the place
        // of the right one.
        const double edge = lines_[above].right_to_left ? -stack.bounds.left : stack.bounds.right;
        return line.right - line.left > shortest * line.size &&
               line.flows_into(shapes_[below], edge);
    }

    // Asks for two recorded distances within 3 percent: for 20, the first from 19.4 up and the one
    // after it must be below 20.6. One would not do, as it may come from this very pair of lines.
    bool is_usual(double wide_distance) const {
        const auto first = std::ranges::lower_bound(wide_distances_, 0.97 * wide_distance);
        return wide_distances_.end() - first >= 2 && *(first + 1) < 1.03 * wide_distance;
    }

    bool is_next_line(const Stack& stack, std::size_t below) const {
        const TextLine& line = lines_[below];
        const std::size_t above = stack.lines.back();
        if (lines_[above].row == line.row) return false;
        const double size = lines_[stack.lines.front()].size;
        // Allows a difference of 1.2 at size 10. For small type, below a size of about 4.2, the
        // fixed 0.5 is the wider limit.
        if (std::abs(line.size - size) > std::max(0.12 * std::abs(size), 0.5)) return false;
        // Narrowly set lines reach into each other.
        if (stack.bounds.bottom - line.band.top < -0.45 * line.band.height() - 1) return false;
        if (!is_far_below(above, below)) return true;
        const double wide = distance(above, below);
        if (stack.is_covered || wide > widest_distance * std::abs(size)) return false;
        // The first pass takes any distance up to the widest, to gather candidates; the second
        // only usual ones over which the text goes on.
        return takes_all_distances_ || (is_usual(wide) && goes_on(stack, above, below));
    }

    // The stack that the line goes on with. Columns are side by side, so that there are several to
    // choose from.
    Stack* find_stack(std::size_t index) {
        const TextLine& line = lines_[index];
        if (opens_with_bullet(line)) return nullptr;
        Stack* best = nullptr;
        double most_shared = 0;
        for (const std::size_t open : open_) {
            Stack& candidate = stacks_[open];
            const Rect& band = candidate.bounds;
            const double shared = shared_width(band, line.band);
            if (shared <= 0.2 * std::min(band.width(), line.band.width())) continue;
            if (shared < most_shared || !is_next_line(candidate, index)) continue;
            best = &candidate;
            most_shared = shared;
        }
        // Without an overlap, the newest stack gets a chance, as with a short line that is set in
        // or out. With widths of 100 and 60, the left edges must be less than 100 apart.
        if (best || stacks_.empty()) return best;
        Stack& last = stacks_.back();
        const double farthest = std::max({last.bounds.width(), line.band.width(), 24.0});
        const bool is_near = std::abs(line.band.left - last.bounds.left) < farthest;
        return is_near && is_next_line(last, index) ? &last : nullptr;
    }

    std::vector<Stack> stack_lines() {
        // Runs twice for each object, and the first pass has moved the stacks out and left open
        // ones behind.
        stacks_.clear();
        open_.clear();
        for (std::size_t i = 0; i < lines_.size(); ++i) {
            const Rect& band = lines_[i].band;
            // Rows come from the top down, so a stack this far above is dropped from the search,
            // which keeps it short on long pages. The limit uses the largest type of the page, not
            // that of the stack.
            std::erase_if(open_, [&](std::size_t open) {
                return stacks_[open].bounds.bottom - band.top > widest_distance * highest_;
            });
            Stack* stack = find_stack(i);
            for (const std::size_t open : open_) {
                if (&stacks_[open] != stack && shared_width(stacks_[open].bounds, band) > 0)
                    stacks_[open].is_covered = true;
            }
            if (stack) {
                stack->bounds = united(stack->bounds, band);
                stack->lines.push_back(i);
            } else {
                // Noted before the stack is added, when the size is still its number. Numbers stay
                // valid when the vector grows, which pointers would not.
                open_.push_back(stacks_.size());
                stacks_.push_back({{i}, band});
            }
        }
        return std::move(stacks_);
    }

    const std::vector<TextLine>& lines_;
    std::vector<LineShape> shapes_;
    double highest_ = 0;
    bool takes_all_distances_ = false;
    std::vector<double> wide_distances_;
    std::vector<Stack> stacks_;
    std::vector<std::size_t> open_;  // those that a further line could still belong to
};

}  // namespace

// An empty rectangle is not passed over but counts with its coordinates, so callers begin with the
// bounds of a real text or line.
Rect united(const Rect& a, const Rect& b) {
    return {std::min(a.left, b.left), std::min(a.bottom, b.bottom), std::max(a.right, b.right),
            std::max(a.top, b.top)};
}

// Judges all texts together, not one by one, so that the line gets a single direction.
bool read_right_to_left(const std::vector<PlacedText>& texts) {
    std::u32string words;
    for (const PlacedText& text : texts)
        words += code_points(text.run.text);
    return reads_right_to_left(words);
}

std::vector<Passage> group_passages(std::vector<PlacedText> texts) {
    if (texts.empty()) return {};
    RowFinder finder(texts);
    for (PlacedText& text : texts)
        finder.add(std::move(text));
    std::vector<Row> rows = finder.take();
    // Stacking needs the rows from the top down; rows with equal tops keep the order in which they
    // were found.
    std::ranges::stable_sort(rows, std::greater(), [](const Row& row) { return row.band.top; });
    for (Row& row : rows)
        std::ranges::stable_sort(row.texts, {}, [](const PlacedText& t) { return t.bounds.left; });
    // Built from all rows before the first is cut, since cutting moves the texts out of them.
    const Gutters gutters(rows);
    std::vector<TextLine> lines;
    for (std::size_t i = 0; i < rows.size(); ++i)
        cut_into_lines(std::move(rows[i]), i, gutters, lines);

    std::vector<Passage> passages;
    // The stacks are complete before the loop begins, so moving the lines out no longer disturbs
    // any comparison.
    for (const Stacking::Stack& stack : Stacking(lines).run()) {
        Passage& passage = passages.emplace_back();
        passage.bounds = stack.bounds;
        for (const std::size_t line : stack.lines)
            passage.lines.push_back(std::move(lines[line]));
    }
    return passages;
}

}  // namespace orvan::pdf

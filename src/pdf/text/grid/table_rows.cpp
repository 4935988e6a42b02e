#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <map>
#include <optional>
#include <set>
#include <unordered_map>

#include "base/unicode.h"
#include "pdf/text/paragraphs/paragraphs.h"

namespace orvan::pdf {

namespace {

using Column = std::vector<TextLine*>;

// Two lines below each other that stand in different rows, as no sentence leads from one to the
// other.
struct Step {
    double above = 0;  // their baselines
    double below = 0;
    bool is_between_amounts = false;

    double height() const { return above - below; }
};

bool is_figure(const TextLine& line) {
    return line.shape.content == LineContent::Figure;
}

// It stands beside its amount, or below that where the cell has no room for both.
bool is_currency(const TextLine& line) {
    const std::u32string sign = code_points(trimmed(line.texts.front().run.text));
    return line.texts.size() == 1 && sign.size() == 1 && u_charType(sign[0]) == U_CURRENCY_SYMBOL;
}

// Whether both are set by the same edge of their column.
bool share_edge(const LineShape& a, const LineShape& b) {
    const auto are_near = [](double one, double other) {
        return std::abs(one - other) < same_place;
    };
    return are_near(a.left, b.left) || are_near(a.right, b.right) ||
           are_near(a.left + a.right, b.left + b.right) ||
           (a.point && b.point && are_near(*a.point, *b.point));
}

// Amounts that stand below each other, however far.
struct Amounts {
    std::vector<Step> steps{};  // also from the words above them, and to those below
    std::set<const TextLine*> lines{};
};

// `lines` are all of the page, from the top down. Marks amounts as cells.
std::vector<Amounts> find_amounts(const Column& lines) {
    struct Known {
        TextLine* line = nullptr;
        const Known* above = nullptr;         // in its column
        const TextLine* row_above = nullptr;  // anywhere
        std::optional<std::size_t> amounts{};
    };
    std::vector<Amounts> found;
    std::vector<Known> known;
    known.reserve(lines.size());
    std::vector<const Known*> open;  // that nothing covers from below
    const auto step = [](const TextLine& above, const TextLine& below) {
        return Step{above.shape.baseline, below.shape.baseline,
                    is_figure(above) && is_figure(below)};
    };
    for (TextLine* line : lines) {
        if (is_currency(*line)) continue;
        Known own{line};
        std::erase_if(open, [&](const Known* other) {
            const Rect& band = other->line->band;
            if (step(*other->line, *line).height() <= same_line * line->shape.size) return false;
            own.row_above = other->line;
            const bool is_above = band.left < line->band.right && band.right > line->band.left;
            if (is_above) own.above = other;
            return is_above;
        });
        if (own.above) {
            const auto& [above, heading, row_above, amounts] = *own.above;
            const Step row = step(*above, *line);
            const bool are_amounts =
                row.is_between_amounts && share_edge(above->shape, line->shape);
            own.amounts = amounts;
            if (are_amounts && !amounts) {
                own.amounts = found.size();
                found.push_back({{}, {above}});
                // The heading may stand at the other edge of the column, as near as the next row.
                if (heading) {
                    found.back().steps.push_back(step(*heading->line, *above));
                } else if (row_above && step(*row_above, *above).height() < 1.2 * row.height()) {
                    found.back().steps.push_back(step(*row_above, *above));
                }
            }
            if (own.amounts) found[*own.amounts].steps.push_back(row);
            line->begins_row = own.amounts && is_figure(*line);
            if (line->begins_row) found[*own.amounts].lines.insert(line);
            if (!are_amounts) own.amounts.reset();
        }
        known.push_back(own);
        open.push_back(&known.back());
    }
    for (TextLine* line : lines) {
        line->is_cell |= std::ranges::any_of(
            found, [&](const Amounts& amounts) { return amounts.lines.contains(line); });
    }
    return found;
}

// Lines below each other, and what the amounts in them and beside them tell about their rows.
class ColumnLines {
  public:
    explicit ColumnLines(const Column& lines) : lines_(lines), is_in_table_(lines.size()) {}

    // Whether most rows of the amounts have a line here.
    bool shares(const std::vector<Step>& steps) const {
        const double top = lines_.front()->shape.baseline + same_line * size();
        const double bottom = lines_.back()->shape.baseline - same_line * size();
        std::size_t count = 0, shared = 0;
        for (const Step& step : steps) {
            if (step.above > top || step.below < bottom) continue;
            ++count;
            shared += has_line_at(step.above) && has_line_at(step.below);
        }
        return count > 0 && 2 * shared >= count;
    }

    void add(const std::vector<Step>& steps) {
        for (const Step& step : steps)
            add(step);
    }

    // Sentences go on through the rows of others. Of two lines alone one is always the longest,
    // and so as long as it could be.
    bool is_running_text() const {
        const auto going_on = std::ranges::count_if(begins_, [&](std::size_t line) {
            return (lines_[line]->cell || lines_[line - 1]->shape.is_long()) && goes_on(line);
        });
        return going_on > 1 && 2 * static_cast<std::size_t>(going_on) > begins_.size();
    }

    void mark() const {
        for (const std::size_t line : begins_)
            lines_[line]->begins_row = true;
        std::size_t row = 0;      // where the present one began
        std::size_t longest = 1;  // of those above it in the table
        for (std::size_t line = 0; line < lines_.size(); ++line) {
            const bool is_first = is_in_table_[line] && (line == 0 || !is_in_table_[line - 1]);
            if (lines_[line]->begins_row && !is_first) longest = std::max(longest, line - row);
            if (lines_[line]->begins_row || is_first) row = line;
            if (is_in_table_[line]) {
                lines_[line]->is_cell = true;
                // The first of a column stands below other texts as well, once their own are told.
                if (is_first && (line == 0 || !goes_on(line))) lines_[line]->begins_row = true;
            } else if (line > 0 && lines_[line - 1]->is_cell) {
                // The last row may have as many lines as the others. Below it the page goes on.
                const bool is_of_row = line < row + longest || goes_on(line);
                (is_of_row ? lines_[line]->is_cell : lines_[line]->begins_row) = true;
            }
        }
    }

  private:
    double size() const { return lines_.front()->shape.size; }

    // The first line at or below a place.
    std::size_t find(double baseline) const {
        const auto line =
            std::ranges::lower_bound(lines_, baseline + same_line * size(), std::greater(),
                                     [](const TextLine* other) { return other->shape.baseline; });
        return static_cast<std::size_t>(line - lines_.begin());
    }

  public:
    bool has_line_at(double baseline) const {
        const std::size_t line = find(baseline);
        return line < lines_.size() &&
               are_on_one_line(lines_[line]->shape.baseline, baseline, size());
    }

    bool goes_on(std::size_t below) const {
        const LineShape& line = lines_[below - 1]->shape;
        const LineShape& next = lines_[below]->shape;
        if (!line.is_unfinished(next)) return false;
        // The column may hold other texts above and below, set to edges of their own.
        constexpr std::size_t reach = 4;
        double edge = std::max(line.right, next.right);
        for (std::size_t i = below - std::min(below, reach);
             i < std::min(below + reach, lines_.size()); ++i) {
            const LineShape& other = lines_[i]->shape;
            if (std::abs(other.left - next.left) < 0.5 * next.size)
                edge = std::max(edge, other.right);
        }
        return line.flows_into(next, edge);
    }

  private:
    // A row may have several lines: the next one begins where a sentence ends, or below the widest
    // gap.
    void add(const Step& step) {
        std::size_t first = find(step.above);
        const bool begins_below = first == 0 && !has_line_at(step.above);
        if (!has_line_at(step.above) && first > 0) --first;
        const std::size_t last = find(step.below);
        if (first >= last) return;
        if (last == lines_.size()) {
            // The rest of a row that nothing here follows.
            if (step.is_between_amounts && has_line_at(step.above)) take_in(first, last - 1);
            return;
        }
        if (begins_below) return take_in(first, last);
        std::size_t best = first + 1;
        double widest = 0;
        for (std::size_t line = first + 1; line <= last; ++line) {
            const double gap = lines_[line - 1]->shape.baseline - lines_[line]->shape.baseline;
            const bool is_going_on = goes_on(line);
            const bool best_goes_on = goes_on(best);
            if (best_goes_on == is_going_on ? gap > 0.95 * widest : best_goes_on) best = line;
            widest = std::max(widest, gap);
        }
        // Text above and below a table need not end with it.
        if (!step.is_between_amounts && goes_on(best)) return;
        begins_.push_back(best);
        // A heading above the row stands out from it, and says nothing that goes on there.
        const bool is_heading = lines_[best]->shape.left < lines_[last]->shape.left - same_place &&
                                !lines_[last - 1]->shape.is_unfinished(lines_[last]->shape);
        if (is_heading) begins_.push_back(last);
        take_in(first, last);
    }

    void take_in(std::size_t first, std::size_t last) {
        std::fill(is_in_table_.begin() + static_cast<std::ptrdiff_t>(first),
                  is_in_table_.begin() + static_cast<std::ptrdiff_t>(last) + 1, true);
    }

    const Column& lines_;
    std::vector<std::size_t> begins_;
    std::vector<bool> is_in_table_;
};

// Tables may hold nothing but words. Their writer ended each line, though there was room for the
// next word in front of what stands beside it. Few lines that stand as close as those of one text
// may be an address.
void add_word_tables(const Column& column, const Column& beside,
                     const std::map<std::size_t, std::size_t>& cells,
                     std::vector<Amounts>& tables) {
    constexpr double widest_leading = 1.25;  // type sizes
    constexpr std::size_t fewest = 2, fewest_close = 5;
    const double edge = beside.front()->shape.left;
    if (std::min(column.size(), beside.size()) <= fewest || column[0]->shape.left >= edge ||
        column[0]->cell != beside[0]->cell)
        return;
    const ColumnLines own(column), others(beside);
    const auto is_close = [&](const Step& step) {
        return step.height() < widest_leading * column[0]->shape.size;
    };
    std::vector<Step> steps;
    const auto are_rows = [&] {
        if (steps.size() < fewest || 3 * (steps.size() + 1) <= 2 * column.size() ||
            (is_close(steps[0]) && steps.size() < fewest_close))
            return false;
        // What has nothing in front of it is the rest of a cell.
        for (std::size_t i = 1; i < beside.size(); ++i) {
            const double baseline = beside[i]->shape.baseline;
            const bool is_among = baseline < steps[0].above && baseline > steps.back().below - 1;
            const bool begins_row = own.has_line_at(baseline);
            const bool goes_on =
                (!begins_row || beside[i - 1]->shape.is_long()) && others.goes_on(i);
            if (is_among && begins_row == goes_on) return false;
        }
        return true;
    };
    for (std::size_t i = 1; i < column.size(); ++i) {
        const LineShape &above = column[i - 1]->shape, &below = column[i]->shape;
        const Step step{above.baseline, below.baseline, true};
        // Where most cells have no line, those of the others are the rest of a row.
        const bool is_rest = 2 * cells.at(column[i]->row) < cells.at(column[i - 1]->row);
        const bool is_row = !is_rest && others.has_line_at(above.baseline) &&
                            others.has_line_at(below.baseline) && !above.is_unfinished(below) &&
                            !above.flows_into(below, edge - above.size);
        if (!is_row || (!steps.empty() && is_close(step) != is_close(steps[0]))) {
            if (are_rows()) tables.push_back({steps});
            steps.clear();
        }
        if (is_row) steps.push_back(step);
    }
    if (are_rows()) tables.push_back({steps});
}

}  // namespace

void mark_table_rows(const std::vector<Column>& columns) {
    Column lines;
    for (const Column& column : columns)
        lines.insert(lines.end(), column.begin(), column.end());
    std::ranges::stable_sort(lines, std::greater(),
                             [](const TextLine* line) { return line->shape.baseline; });
    std::vector<Amounts> tables = find_amounts(lines);
    std::map<std::size_t, std::size_t> cells;  // of each row
    for (const TextLine* line : lines)
        ++cells[line->row];
    for (const Column& column : columns) {
        for (const Column& beside : columns)
            add_word_tables(column, beside, cells, tables);
    }
    for (const Column& column : columns) {
        const auto holds = [&](const Amounts& table) {
            return std::ranges::any_of(
                column, [&](const TextLine* line) { return table.lines.contains(line); });
        };
        ColumnLines beside(column);
        for (const Amounts& table : tables) {
            if (beside.shares(table.steps) && !holds(table)) beside.add(table.steps);
        }
        ColumnLines rows = beside.is_running_text() ? ColumnLines(column) : beside;
        for (const Amounts& table : tables) {
            if (holds(table)) rows.add(table.steps);
        }
        rows.mark();
    }
}

}  // namespace orvan::pdf

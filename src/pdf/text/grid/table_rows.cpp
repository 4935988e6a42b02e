#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <map>
#include <optional>
#include <set>

#include "base/unicode.h"
#include "pdf/text/paragraphs/paragraphs.h"
#include "writing_order.h"

namespace orvan::pdf {

namespace {

using Column = std::vector<TextLine*>;

// The baselines of two lines below each other that stand in different rows.
struct Step {
    double above = 0;
    double below = 0;
};

// Lines below each other that begin a row each, however far they are apart.
struct Table {
    std::vector<Step> steps{};  // of amounts also from the words above them, and to those below
    std::set<TextLine*> amounts{};
    double pitch = unlimited;  // from row to row at least
};

// It stands beside its amount, or below that where the cell has no room for both.
bool is_currency(const TextLine& line) {
    const std::u32string sign = code_points(trimmed(line.texts.front().run.text));
    return line.texts.size() == 1 && sign.size() == 1 && u_charType(sign[0]) == U_CURRENCY_SYMBOL;
}

// Whether both are amounts, set by the same edge of their column.
bool are_amounts(const LineShape& a, const LineShape& b) {
    const auto are_near = [](double one, double other) {
        return std::abs(one - other) < same_place;
    };
    return a.content == LineContent::Figure && b.content == LineContent::Figure &&
           (are_near(a.left, b.left) || are_near(a.right, b.right) ||
            are_near(a.left + a.right, b.left + b.right) ||
            (a.point && b.point && are_near(*a.point, *b.point)));
}

// `lines` are all of the page, from the top down. Marks amounts as cells, each in a row of its own;
// but an account number may take up two lines.
std::vector<Table> find_amounts(const Column& lines) {
    struct Known {
        TextLine* line = nullptr;
        Known* above = nullptr;  // in its column
        std::optional<std::size_t> table{};
    };
    std::vector<Table> found;
    std::vector<Known> known;
    known.reserve(lines.size());
    std::vector<Known*> open;  // that nothing covers from below
    const auto step = [](const Known& above, const Known& below) {
        return Step{above.line->shape.baseline, below.line->shape.baseline};
    };
    for (TextLine* line : lines) {
        if (is_currency(*line)) continue;
        Known& own = known.emplace_back(line);
        std::erase_if(open, [&](Known* other) {
            const Rect& band = other->line->band;
            const Step row = step(*other, own);
            const bool is_above = row.above - row.below > same_line * line->shape.size &&
                                  band.left < line->band.right && band.right > line->band.left;
            if (is_above) own.above = other;
            return is_above;
        });
        open.push_back(&own);
        if (!own.above) continue;
        Known& above = *own.above;
        const bool is_amount = are_amounts(above.line->shape, line->shape);
        if (is_amount && !above.table) {
            above.table = found.size();
            found.push_back({{}, {above.line}});
            if (above.above) found.back().steps.push_back(step(*above.above, above));
        }
        if (above.table) found[*above.table].steps.push_back(step(above, own));
        if (!is_amount) continue;
        own.table = above.table;
        const Step row = step(above, own);
        found[*own.table].pitch = std::min(found[*own.table].pitch, row.above - row.below);
        found[*own.table].amounts.insert(line);
        line->begins_row = !line->is_rest_of_cell;
        line->is_cell = above.line->is_cell = true;
    }
    return found;
}

// Lines side by side, by their rows.
using Rows = std::map<std::size_t, Column>;

// A row of a table begins with its first cell: other lines are the rest of the row above them.
bool begin_together(const Rows& rows, const TextLine* line, const TextLine* other) {
    const auto left_of = [](const TextLine* own) { return own->shape.left; };
    const auto begin = [&](const Column& row) {
        return left_of(std::ranges::min(row, {}, left_of));
    };
    const Column &own = rows.at(line->row), &others = rows.at(other->row);
    return others.size() > 1 && std::abs(begin(own) - begin(others)) < same_place;
}

// Lines below each other, and what the amounts in them and beside them tell about their rows.
class ColumnLines {
  public:
    ColumnLines(const Column& lines, const Rows& rows)
        : lines_(lines), rows_(rows), is_in_table_(lines.size()) {
        for (const TextLine* line : lines)
            shapes_.push_back(line->shape);
    }

    bool has_line_at(double baseline) const {
        const std::size_t line = find(baseline);
        return line < shapes_.size() &&
               are_on_one_line(shapes_[line].baseline, baseline, shapes_[0].size);
    }

    // Whether the line is in the midst of a sentence.
    bool goes_on(std::size_t line) const {
        const LineShape &above = shapes_[line - 1], &here = shapes_[line];
        if (lines_[line]->is_rest_of_cell) return true;
        return above.is_unfinished(here) &&
               above.flows_into(here, std::max(above.right, here.right));
    }

    // Whether most rows of the table have a line here.
    bool shares(const Table& table) const {
        const double top = shapes_.front().baseline + same_line * shapes_[0].size;
        const double bottom = shapes_.back().baseline - same_line * shapes_[0].size;
        std::size_t count = 0, shared = 0;
        for (const Step& step : table.steps) {
            if (step.above > top || step.below < bottom) continue;
            ++count;
            shared += has_line_at(step.above) && has_line_at(step.below);
        }
        return count > 0 && 2 * shared >= count;
    }

    // A row may have several lines: the next one begins where a sentence ends, below the widest
    // gap. What was written as one text beside a table, such as an address, has none.
    void add(const Table& table, bool is_beside) {
        for (const Step& step : table.steps) {
            std::size_t first = find(step.above);
            if (first > 0 && !has_line_at(step.above)) --first;
            const std::size_t last = find(step.below);
            for (std::size_t line = first; line <= last && line < shapes_.size(); ++line)
                is_in_table_[line] = true;
            std::optional<std::size_t> best;
            double widest = 0;
            for (std::size_t line = first + 1; line <= last && line < shapes_.size(); ++line) {
                if (lines_[line]->is_rest_of_cell || (is_beside && lines_[line]->is_written_on))
                    continue;
                const double gap =
                    goes_on(line) ? 0 : shapes_[line - 1].baseline - shapes_[line].baseline;
                if (gap >= 0.95 * widest) best = line;
                widest = std::max(widest, gap);
                const bool is_far = last < shapes_.size() && gap > (1 - same_size) * table.pitch;
                if (line != last &&
                    (is_far || begin_together(rows_, lines_[line - 1], lines_[line])))
                    begins_.insert(line);
            }
            if (best && last < shapes_.size()) begins_.insert(*best);
        }
    }

    // Sentences go on through the rows of others. Of two lines alone one is always the longest,
    // and so as long as it could be.
    void leave_running_text() {
        const auto going_on = std::ranges::count_if(begins_, [&](std::size_t line) {
            return (lines_[line]->cell || shapes_[line - 1].is_long()) && goes_on(line);
        });
        const bool is_one_text =
            begins_.empty() && std::ranges::any_of(lines_, &TextLine::is_written_on);
        if (!is_one_text &&
            (going_on <= 1 || 2 * static_cast<std::size_t>(going_on) < begins_.size()))
            return;
        begins_.clear();
        is_in_table_.assign(shapes_.size(), false);
    }

    void mark() {
        for (const std::size_t line : begins_)
            lines_[line]->begins_row = true;
        std::size_t row = 0;      // where the present one began
        std::size_t longest = 0;  // of those above it
        for (std::size_t line = 0; line < lines_.size(); ++line) {
            const bool is_below_cell = line > 0 && lines_[line - 1]->is_cell;
            // The last row may have as many lines as the others. Above and below a table the page
            // goes on.
            const bool is_rest = line > 0 && (goes_on(line) || line < row + longest);
            if (is_in_table_[line] != is_below_cell && !is_rest) lines_[line]->begins_row = true;
            lines_[line]->is_cell |= is_in_table_[line] || (is_below_cell && is_rest);
            if (!lines_[line]->begins_row) continue;
            if (is_below_cell) longest = std::max(longest, line - row);
            row = line;
        }
    }

  private:
    // The first line at or below a place.
    std::size_t find(double baseline) const {
        const auto line = std::ranges::lower_bound(shapes_, baseline + same_line * shapes_[0].size,
                                                   std::greater(), &LineShape::baseline);
        return static_cast<std::size_t>(line - shapes_.begin());
    }

    const Column& lines_;
    const Rows& rows_;
    std::vector<LineShape> shapes_;
    std::set<std::size_t> begins_;
    std::vector<bool> is_in_table_;
};

// Tables may hold nothing but words. Their writer ended each line, though there was room for the
// next word in front of what stands beside it. Few lines that stand as close as those of one text
// may be an address, unless all begin with a number, as dates do.
void add_word_tables(const Column& column, const Column& beside, const Rows& rows,
                     std::vector<Table>& tables) {
    constexpr double widest_leading = 1.25;  // type sizes
    constexpr std::size_t fewest = 2, fewest_close = 5;
    const double edge = beside.front()->shape.left;
    if (std::min(column.size(), beside.size()) <= fewest || column[0]->shape.left >= edge) return;
    const ColumnLines others(beside, rows);
    const bool are_dates =
        std::ranges::all_of(column, [](const TextLine* line) { return line->shape.begins_digit; });
    std::vector<Step> steps;
    for (std::size_t i = 1; i < column.size(); ++i) {
        const LineShape &above = column[i - 1]->shape, &below = column[i]->shape;
        if (begin_together(rows, column[i - 1], column[i]) && !column[i]->is_written_on &&
            others.has_line_at(above.baseline) && others.has_line_at(below.baseline) &&
            (are_dates ||
             (!above.is_unfinished(below) && !above.flows_into(below, edge - above.size))))
            steps.push_back({above.baseline, below.baseline});
    }
    const auto is_far = [&](const Step& step) {
        return step.above - step.below > widest_leading * column[0]->shape.size;
    };
    const bool are_apart = std::ranges::count_if(steps, is_far) >= std::ptrdiff_t{fewest};
    if ((are_apart || are_dates || steps.size() >= fewest_close) &&
        3 * (steps.size() + 1) > 2 * column.size())
        tables.push_back({steps});
}

}  // namespace

void mark_table_rows(const std::vector<Column>& columns) {
    Column lines;
    for (const Column& column : columns)
        lines.insert(lines.end(), column.begin(), column.end());
    std::ranges::stable_sort(lines, std::greater(),
                             [](const TextLine* line) { return line->shape.baseline; });
    mark_written_on(lines);
    std::vector<Table> tables = find_amounts(lines);
    Rows rows;
    for (TextLine* line : lines)
        rows[line->row].push_back(line);
    for (const Column& column : columns) {
        for (const Column& beside : columns)
            add_word_tables(column, beside, rows, tables);
    }
    for (const Column& column : columns) {
        const auto holds = [&](const Table& table) {
            return std::ranges::any_of(
                column, [&](TextLine* line) { return table.amounts.contains(line); });
        };
        ColumnLines own(column, rows);
        for (const Table& table : tables) {
            if (own.shares(table)) own.add(table, true);
        }
        own.leave_running_text();
        for (const Table& table : tables) {
            if (holds(table)) own.add(table, false);
        }
        own.mark();
    }
}

}  // namespace orvan::pdf

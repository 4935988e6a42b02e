#include "writing_order.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <ranges>
#include <span>

namespace orvan::pdf {

namespace {

// Some programs write the marks of all items after the texts behind them.
std::size_t time_of(const TextLine* line) {
    return line->texts[line->shape.begins_item && line->texts.size() > 1 ? 1 : 0].painted;
}

double baseline_of(const TextLine* line) {
    return line->shape.baseline;
}

bool is_above(const TextLine* line, const TextLine* other) {
    return baseline_of(line) - baseline_of(other) > same_line * line->shape.size;
}

bool holds_words(const WritingOrder::Lines& lines) {
    return std::ranges::any_of(
        lines, [](const TextLine* line) { return line->shape.content == LineContent::Words; });
}

bool is_continued(const TextLine* line, const TextLine* next) {
    return line->shape.is_unfinished(next->shape);
}

// It says what stands beside it.
bool is_name(const TextLine* line) {
    return line->shape.last == ':';
}

// The cells of a table may be drawn around them.
bool are_in_one_row(const TextLine* line, const TextLine* other) {
    return are_on_one_line(baseline_of(line), baseline_of(other), line->shape.size);
}

bool holds_number(const TextLine* line) {
    return std::ranges::any_of(line->texts, [](const PlacedText& text) {
        return std::ranges::any_of(text.text, u_isdigit);
    });
}

// Names in a column, and beside them what is said of each. Unlike these, addresses hold numbers.
bool are_names(const auto& column, const auto& beside) {
    constexpr std::size_t fewest = 3;
    return column.size() >= fewest && std::ranges::equal(column, beside, are_in_one_row) &&
           std::ranges::none_of(column, holds_number) &&
           std::ranges::any_of(beside, holds_number) &&
           std::ranges::adjacent_find(beside, is_continued) == beside.end();
}

// Lines that were written one after the other, each below the one before.
using Text = std::span<TextLine*>;

bool are_below_each_other(const TextLine* line, const TextLine* other) {
    return line->band.left < other->band.right && line->band.right > other->band.left;
}

// What stands right above the first cell of a row may have been written right before it.
std::size_t first_beside(const Text& text, const Text& next) {
    const auto middle = [](const Text& own) {
        return baseline_of(own.front()) + baseline_of(own.back());
    };
    const auto line = std::ranges::find_if(
        text, [&](const TextLine* own) { return are_in_one_row(own, next.front()); });
    const bool is_centred = std::abs(middle(text) - middle(next)) < 2 * same_place;
    return line == text.end() || is_centred ? 0 : static_cast<std::size_t>(line - text.begin());
}

std::vector<Text> find_texts(std::vector<TextLine*>& lines) {
    std::vector<Text> texts;
    for (auto first = lines.begin(); first != lines.end();) {
        // What stands below all cells of a row may have been written right after the last one.
        const TextLine* beside =
            texts.empty() || is_above(texts.back().back(), *first) ? nullptr : texts.back().back();
        auto end = std::next(first);
        while (end != lines.end() && is_above(*std::prev(end), *end) &&
               are_below_each_other(*std::prev(end), *end) &&
               !(beside && is_above(beside, *end) && are_below_each_other(beside, *end)))
            ++end;
        texts.emplace_back(first, end);
        first = end;
    }
    return texts;
}

bool are_beside(const Text& text, const Text& next) {
    const auto edges_of = [](const Text& own) {
        Rect band = own.front()->band;
        for (const TextLine* line : own)
            band = united(band, line->band);
        return Edges{band.left, band.right};
    };
    const Edges edges = edges_of(text), other = edges_of(next);
    return !is_above(text.back(), next.front()) && !is_above(next.back(), text.front()) &&
           (edges.right <= other.left || other.right <= edges.left);
}

// Texts side by side that were written one after the other.
using Row = std::span<Text>;

std::vector<Row> find_rows(std::vector<Text>& texts) {
    std::vector<Row> rows;
    for (auto first = texts.begin(); first != texts.end();) {
        auto end = std::next(first);
        while (end != texts.end() && are_beside(*std::prev(end), *end))
            ++end;
        rows.emplace_back(first, end);
        first = end;
    }
    return rows;
}

// Marks where the cells begin in each row that follows another one, and what goes on in them.
void mark_rows(const std::vector<Text>& written) {
    std::vector<Text> texts;
    for (std::size_t i = 0; i < written.size(); ++i) {
        const std::size_t above =
            i + 1 < written.size() ? first_beside(written[i], written[i + 1]) : 0;
        if (above > 0) texts.push_back(written[i].first(above));
        texts.push_back(written[i].subspan(above));
    }
    const std::vector<Row> rows = find_rows(texts);
    // Some write the lines of a row's cells by turns.
    const bool are_cells_whole = std::ranges::any_of(rows, [](const Row& row) {
        return row.size() > 1 && std::ranges::any_of(row, [](const Text& text) {
                   return std::ranges::adjacent_find(text, is_continued) != text.end();
               });
    });
    for (std::size_t i = 1; i < rows.size(); ++i) {
        const Row& row = rows[i];
        const TextLine* first = row.front().front();
        Row above = rows[i - 1];
        // The row may have begun behind another text, such as an address.
        while (!above.empty() && !are_below_each_other(above.front().back(), first) &&
               !is_above(above.front().back(), first))
            above = above.subspan(1);
        const auto is_next = [&](const Text& text) {
            return std::ranges::all_of(row, [&](const Text& below) {
                const LineShape &last = text.back()->shape, &next = below.front()->shape;
                const bool is_sentence =
                    are_below_each_other(text.back(), below.front()) &&
                    (last.is_long() || (!are_cells_whole && &text == &above.front())) &&
                    last.is_unfinished(next) && (next.begins_small || next.begins_caseless);
                return is_above(text.back(), below.front()) && !is_sentence;
            });
        };
        if ((row.size() < 2 && !are_cells_whole) || above.size() < 2 ||
            (above.size() > 2 && !are_cells_whole) ||
            !are_below_each_other(above.front().back(), first) ||
            !std::ranges::all_of(above, is_next))
            continue;
        for (const Text& text : row)
            text.front()->begins_row = true;
        for (const Row& cells : {above, row}) {
            if (cells.size() < 2) continue;
            for (const Text& text : cells) {
                for (TextLine* line : text.subspan(1))
                    line->is_rest_of_cell = true;
            }
        }
    }
}

}  // namespace

void mark_written_on(std::vector<TextLine*> lines) {
    std::ranges::stable_sort(lines, {}, time_of);
    const std::vector<Text> texts = find_texts(lines);
    for (std::size_t i = 0; i < texts.size(); ++i) {
        // What stands beside a text was written before it or after it.
        const TextLine* next = i + 1 < texts.size() ? texts[i + 1].front() : nullptr;
        const bool was_below = i > 0 && is_above(texts[i].front(), texts[i - 1].back());
        const bool goes_up = next && is_above(next, texts[i].back());
        const bool ends_row = next && are_in_one_row(next, texts[i].back());
        if (ends_row || (!was_below && !goes_up)) continue;
        for (TextLine* line : texts[i].subspan(1))
            line->is_written_on = true;
    }
    mark_rows(texts);
    for (std::size_t i = 1; i < texts.size(); ++i) {
        if (!are_names(texts[i - 1], texts[i])) continue;
        for (const Text& column : {texts[i - 1], texts[i]}) {
            for (TextLine* line : column)
                line->is_rest_of_cell = line->is_written_on = false;
        }
    }
}

WritingOrder::WritingOrder(Lines lines) {
    std::ranges::stable_sort(lines, {}, time_of);
    for (std::size_t i = 1; i < lines.size(); ++i) {
        if (are_in_one_row(lines[i], lines[i - 1]) &&
            (rows_.empty() || !are_in_one_row(rows_.back(), lines[i])))
            rows_.push_back(lines[i]);
    }
}

bool WritingOrder::follow_each_other(const std::vector<Lines>& parts) {
    std::size_t written = 0;  // the last of the parts so far
    for (auto part = parts.begin(); part != parts.end(); ++part) {
        const auto begins_later = [&](const Lines& rest) {
            return time_of(*std::ranges::min_element(rest, {}, time_of)) > written;
        };
        if (part != parts.begin() && std::all_of(part, parts.end(), begins_later)) return true;
        for (const TextLine* line : *part)
            written = std::max(written, line->texts.back().painted);
    }
    return false;
}

bool WritingOrder::parts(const Lines& column, const Lines& beside) const {
    if (std::ranges::all_of(column, is_name) || are_names(column, beside)) return false;
    const auto extent = [](const Lines& lines, auto value) {
        return std::ranges::minmax(lines | std::views::transform(value));
    };
    const auto time = extent(column, time_of), other_time = extent(beside, time_of);
    if (time.max > other_time.min && other_time.max > time.min) return false;
    const auto height = extent(column, baseline_of), other = extent(beside, baseline_of);
    const double slack = same_line * column.front()->shape.size;
    const auto count = [&](const Lines& lines) {  // where both have some
        return std::ranges::count_if(lines, [&](const TextLine* line) {
            return baseline_of(line) > std::max(height.min, other.min) - slack &&
                   baseline_of(line) < std::min(height.max, other.max) + slack;
        });
    };
    if (count(column) < 2 || count(beside) < 2) return false;
    // A single row of a table may have several lines in its cells.
    if (const auto rows = count(rows_)) return rows > 1;
    return holds_words(column) && holds_words(beside);
}

}  // namespace orvan::pdf

#include "writing_order.h"

#include <algorithm>
#include <ranges>
#include <span>

namespace orvan::pdf {

namespace {

std::size_t time_of(const TextLine* line) {
    return line->texts.front().painted;
}

double baseline_of(const TextLine* line) {
    return line->shape.baseline;
}

bool is_above(const TextLine* line, const TextLine* other) {
    return baseline_of(line) - baseline_of(other) > same_line * line->shape.size;
}

bool is_of_words(const TextLine* line) {
    return line->shape.content == LineContent::Words;
}

bool holds_words(const WritingOrder::Lines& lines) {
    return std::ranges::any_of(lines, is_of_words);
}

// A column of a table may be written by itself, but then it holds numbers, too.
bool holds_mostly_words(const auto& lines) {
    return 2 * std::ranges::count_if(lines, is_of_words) > std::ssize(lines);
}

// It says what stands beside it.
bool is_name(const TextLine* line) {
    return line->shape.last == ':';
}

// The cells of a table may be drawn around them.
bool are_in_one_row(const TextLine* line, const TextLine* other) {
    return are_on_one_line(baseline_of(line), baseline_of(other), line->shape.size);
}

// Of which the next column's cell was written next. The lines are in the order of writing.
WritingOrder::Lines rows_across(const auto& lines) {
    WritingOrder::Lines rows;
    for (std::size_t i = 1; i < lines.size(); ++i) {
        if (are_in_one_row(lines[i], lines[i - 1]) &&
            (rows.empty() || !are_in_one_row(rows.back(), lines[i])))
            rows.push_back(lines[i]);
    }
    return rows;
}

}  // namespace

void mark_written_on(std::vector<TextLine*> lines) {
    std::ranges::stable_sort(lines, {}, time_of);
    const bool is_by_rows = rows_across(lines).size() > 1;
    const auto goes_on = [](const TextLine* line, const TextLine* next) {
        return is_above(line, next) && line->band.left < next->band.right &&
               line->band.right > next->band.left;
    };
    std::vector<std::span<TextLine*>> texts;  // each written from the top down
    for (auto first = lines.begin(); first != lines.end();) {
        auto end = std::next(first);
        while (end != lines.end() && goes_on(*std::prev(end), *end))
            ++end;
        texts.emplace_back(first, end);
        first = end;
    }
    for (std::size_t i = 0; i < texts.size(); ++i) {
        // What stands beside a text was written before it or after it.
        const TextLine* next = i + 1 < texts.size() ? texts[i + 1].front() : nullptr;
        const bool was_below = i > 0 && is_above(texts[i].front(), texts[i - 1].back());
        const bool goes_up = next && is_above(next, texts[i].back());
        const bool ends_row = next && are_in_one_row(next, texts[i].back());
        if (ends_row || (!was_below && !goes_up)) continue;
        if (!is_by_rows && !holds_mostly_words(texts[i])) continue;
        for (TextLine* line : texts[i].subspan(1))
            line->is_written_on = true;
    }
    const auto are_pair = [](const std::span<TextLine*>& name, const std::span<TextLine*>& said) {
        return are_in_one_row(name.front(), said.front());
    };
    const auto is_unfinished = [](const std::span<TextLine*>& text,
                                  const std::span<TextLine*>& next) {
        return text.back()->shape.is_unfinished(next.front()->shape);
    };
    for (std::size_t i = 3; i < texts.size(); ++i) {
        // Columns of sentences may be written line by line.
        const bool is_text =
            is_unfinished(texts[i - 3], texts[i - 1]) ||
            (texts[i - 2].back()->shape.is_long() && is_unfinished(texts[i - 2], texts[i]));
        if (are_pair(texts[i - 3], texts[i - 2]) && are_pair(texts[i - 1], texts[i]) &&
            goes_on(texts[i - 3].back(), texts[i - 1].front()) &&
            goes_on(texts[i - 2].back(), texts[i].front()) && !is_text)
            texts[i - 1].front()->begins_row = texts[i].front()->begins_row = true;
    }
}

WritingOrder::WritingOrder(Lines lines) {
    std::ranges::stable_sort(lines, {}, time_of);
    rows_ = rows_across(lines);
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
    if (column.empty() || beside.empty() || std::ranges::all_of(column, is_name)) return false;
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
    const bool is_by_rows =
        rows_.size() > 1 || (holds_mostly_words(column) && holds_mostly_words(beside));
    return is_by_rows && holds_words(column) && holds_words(beside);
}

}  // namespace orvan::pdf

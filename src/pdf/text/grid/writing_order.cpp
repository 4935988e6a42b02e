#include "writing_order.h"

#include <algorithm>

namespace orvan::pdf {

namespace {

std::size_t time_of(const TextLine* line) {
    return line->texts.front().painted;
}

double baseline_of(const TextLine* line) {
    return line->shape.baseline;
}

}  // namespace

WritingOrder::WritingOrder(Lines lines) {
    std::ranges::sort(lines, {}, time_of);
    for (std::size_t i = 1; i < lines.size(); ++i) {
        const bool is_same = lines[i]->row == lines[i - 1]->row;
        if (is_same && (rows_.empty() || rows_.back() != baseline_of(lines[i - 1])))
            rows_.push_back(baseline_of(lines[i]));
    }
}

bool WritingOrder::parts(const Lines& column, const Lines& beside) const {
    if (column.empty() || beside.empty()) return false;
    const auto [first, last] = std::ranges::minmax(column, {}, time_of);
    const auto [first_beside, last_beside] = std::ranges::minmax(beside, {}, time_of);
    if (time_of(last) > time_of(first_beside) && time_of(last_beside) > time_of(first))
        return false;
    const auto [bottom, top] = std::ranges::minmax(column, {}, baseline_of);
    const auto [bottom_beside, top_beside] = std::ranges::minmax(beside, {}, baseline_of);
    const double slack = same_line * top->shape.size;
    const double highest = std::min(baseline_of(top), baseline_of(top_beside)) + slack;
    const double lowest = std::max(baseline_of(bottom), baseline_of(bottom_beside)) - slack;
    const auto count = [&](const auto& all, auto of) {
        return std::ranges::count_if(
            all, [&](double baseline) { return baseline > lowest && baseline < highest; }, of);
    };
    const auto holds_words = [](const Lines& lines) {
        return std::ranges::any_of(
            lines, [](const TextLine* line) { return line->shape.content == LineContent::Words; });
    };
    const auto rows = count(rows_, std::identity());
    const bool is_by_rows =
        rows > 1 || (rows == 0 && rows_.size() > 1 && holds_words(column) && holds_words(beside));
    return is_by_rows && count(column, baseline_of) > 1 && count(beside, baseline_of) > 1;
}

}  // namespace orvan::pdf

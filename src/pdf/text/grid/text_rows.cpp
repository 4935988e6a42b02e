#include "text_rows.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <iterator>
#include <map>
#include <ranges>
#include <utility>

#include "pdf/text/letters/text_objects.h"
#include "pdf/text/lines/line_shape.h"

namespace orvan::pdf {

namespace {

bool share_height(const Rect& a, const Rect& b) {
    return a.intersected(b).height() >= 0.45 * std::min(a.height(), b.height());
}

// Nobody reads as one line what stands above each other.
bool are_stacked(const Rect& a, const Rect& b) {
    return !share_height(a, b) && a.intersected(b).width() >= 0.5 * std::min(a.width(), b.width());
}

// Such as an exponent, or the number of a footnote: it stands within its line or at its ends.
bool is_raised_or_lowered(const Rect& script, const Rect& line) {
    const double part = script.height() / line.height();
    return part > 0.4 && script.left >= line.left - line.height() &&
           script.right <= line.right + line.height() && share_height(script, line);
}

// Texts of about one size that follow each other on one baseline.
struct BaseLine {
    double baseline = 0;
    double size = 0;
    Rect band;
    std::vector<TextRoom> texts{};
};

// From left to right, and as they are painted where they begin together.
void sort_by_place(std::vector<TextRoom>& texts) {
    std::ranges::sort(texts, {},
                      [](const TextRoom& text) { return std::pair(text.bounds.left, text.index); });
}

std::vector<BaseLine> find_base_lines(std::vector<TextRoom> texts) {
    sort_by_place(texts);
    std::multimap<double, BaseLine> lines;
    for (const TextRoom& text : texts) {
        const double size = text.size;
        const double baseline = text.bounds.bottom + depth_of_type * size;
        const double reach = same_line * size;
        const auto end = lines.upper_bound(baseline + reach);
        const auto known =
            std::find_if(lines.lower_bound(baseline - reach), end, [&](const auto& line) {
                const double other = line.second.size;
                return std::min(size, other) >= 0.8 * std::max(size, other) &&
                       text.bounds.left < line.second.band.right + widest_gap * size;
            });
        BaseLine& line =
            known != end ? known->second
                         : lines.emplace(baseline, BaseLine{baseline, size, text.bounds})->second;
        line.band = united(line.band, text.bounds);
        line.texts.push_back(text);
    }
    std::vector<BaseLine> found;
    for (auto line = lines.rbegin(); line != lines.rend(); ++line)
        found.push_back(std::move(line->second));
    return found;
}

// What is smaller stands beside large type or is raised or lowered within its line, such as an
// exponent. Beside a title or an initial there is room for several lines, and the first of them
// takes it along.
struct RowOfLines {
    void add(const BaseLine& line) {
        band = lines.empty() ? line.band : united(band, line.band);
        lines.push_back(line);
        texts.insert(texts.end(), line.texts.begin(), line.texts.end());
    }

    // How far the line is from belonging here; no end of it when it does not.
    double distance(const BaseLine& line) const {
        // What is smaller by far only lies on it, as a form does on the word "DRAFT".
        constexpr double smallest = 0.2;
        if (line.size < smallest * lines.front().size || !share_height(band, line.band))
            return unlimited;
        const double distance = std::abs(lines.front().baseline - line.baseline);
        const auto any = [&](auto holds) {
            return std::ranges::any_of(lines, std::bind_front(holds, line.band), &BaseLine::band);
        };
        if (any(is_raised_or_lowered)) return distance - lines.front().size;
        return any(are_stacked) ? unlimited : distance;
    }

    std::vector<BaseLine> lines{};  // the largest comes first
    std::vector<TextRoom> texts{};  // of all
    Rect band;
};

}  // namespace

std::vector<TextRow> find_rows(std::vector<TextRoom> texts) {
    std::vector<BaseLine> lines = find_base_lines(std::move(texts));
    std::ranges::stable_sort(lines, std::greater(), &BaseLine::size);
    std::multimap<double, RowOfLines> found;  // by their baselines
    for (const BaseLine& line : lines) {
        const double reach = lines.front().size;
        std::map<double, RowOfLines*> near;  // by how far the line is from them
        for (auto row = found.lower_bound(line.baseline - reach);
             row != found.end() && row->first < line.baseline + reach; ++row) {
            const double distance = row->second.distance(line);
            if (distance < unlimited) near.emplace(distance, &row->second);
        }
        RowOfLines& row = near.empty() ? found.emplace(line.baseline, RowOfLines())->second
                                       : *near.begin()->second;
        row.add(line);
    }
    std::multimap<double, TextRow, std::greater<>> rows;  // by their tops
    for (auto& [baseline, row] : found) {
        sort_by_place(row.texts);
        TextRow& own = rows.emplace(row.band.top, TextRow())->second;
        std::ranges::transform(row.texts, std::back_inserter(own), &TextRoom::index);
    }
    const auto values = rows | std::views::values;
    return {values.begin(), values.end()};
}

}  // namespace orvan::pdf

#include "text_columns.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <tuple>

namespace orvan::pdf {

TextColumn extent_of(const Paragraph& paragraph) {
    const TextLine& first = paragraph.lines.front();
    const TextLine& last = paragraph.lines.back();
    TextColumn extent{unlimited, -unlimited, last.shape.baseline,
                      first.shape.baseline + first.shape.size, first.right_to_left};
    for (const TextLine& line : paragraph.lines) {
        extent.left = std::min(extent.left, line.shape.left);
        extent.right = std::max(extent.right, line.shape.right);
    }
    return extent;
}

void StretchedLines::add(const LineShape& line, bool flows_on) {
    size = line.size;
    if (flows_on) ends.push_back(line.right);
    if (line.word_gap > 0) (flows_on ? gaps : own_gaps).push_back(line.word_gap / line.size);
}

void StretchedLines::add(const Paragraph& paragraph) {
    for (const TextLine& line : paragraph.lines)
        add(line.shape, paragraph.is_running && &line != &paragraph.lines.back());
}

bool StretchedLines::are_justified() const {
    if (ends.empty()) return false;
    const auto middle_of = [](std::vector<double> values) {
        std::ranges::sort(values);
        return values[values.size() / 2];
    };
    const auto most = [](const std::vector<double>& values, const auto& are_so) {
        return 2 * std::ranges::count_if(values, are_so) > std::ssize(values);
    };
    const double edge = middle_of(ends);
    const auto is_even = [&](double end) { return end_together(end, edge, size); };
    if (!most(ends, is_even)) return false;
    // Japanese is stretched between its letters.
    if (2 * gaps.size() < ends.size()) return true;
    // Fonts are a little wider in one size than in another. A line alone ends anywhere.
    const double rounded = ends.size() > 1 ? 0.02 : 0.05;
    if (own_gaps.empty()) return std::ranges::max(gaps) - std::ranges::min(gaps) > rounded;
    const double own = middle_of(own_gaps);
    const auto is_stretched = [&](double gap) { return std::abs(gap - own) > rounded; };
    // Two lines may end together by chance.
    return std::ranges::count_if(ends, is_even) > 2 ? std::ranges::any_of(gaps, is_stretched)
                                                    : most(gaps, is_stretched);
}

TextColumns::TextColumns(const std::vector<Paragraph>& paragraphs) {
    for (const Paragraph& paragraph : paragraphs) {
        const TextLine& first = paragraph.lines.front();
        if (paragraph.is_running && !first.is_cell) add(extent_of(paragraph), first.shape.size);
    }
}

// Where lines are ragged, each paragraph alone ends before the edge of its column.
void TextColumns::add(const TextColumn& column, double size) {
    for (TextColumn& other : columns_) {
        const bool is_same =
            other.right_to_left == column.right_to_left &&
            std::abs(other.left - column.left) < 0.5 * size &&
            std::abs(other.right - column.right) < (column.right - column.left) / 5;
        if (!is_same) continue;
        other.left = std::min(other.left, column.left);
        other.right = std::max(other.right, column.right);
        other.bottom = std::min(other.bottom, column.bottom);
        other.top = std::max(other.top, column.top);
        return;
    }
    columns_.push_back(column);
}

const TextColumn* TextColumns::around(const Paragraph& paragraph) const {
    const TextColumn own = extent_of(paragraph);
    const double size = paragraph.lines.front().shape.size;
    const TextColumn* best = nullptr;
    // The next one above or below it, and of several the narrowest.
    std::tuple<double, double> least;
    for (const TextColumn& column : columns_) {
        const bool is_around = column.right_to_left == own.right_to_left &&
                               column.left < own.left + size && column.right > own.right - size;
        if (!is_around) continue;
        const double distance = std::max({column.bottom - own.top, own.bottom - column.top, 0.0});
        const std::tuple rank(distance, column.right - column.left);
        if (best && rank >= least) continue;
        best = &column;
        least = rank;
    }
    return best;
}

// Words stay on the ground of their column. One that is no higher than a line marks them.
constexpr double highest_mark = 30;

Rect body_of(const TextLine& line) {
    const double size = line.shape.size;
    return {line.band.left, line.shape.baseline, line.band.right, line.shape.baseline + 0.5 * size};
}

LineRoom::LineRoom(const std::vector<Paragraph>& paragraphs, const Surroundings& around)
    : paper_(around.paper), strip_height_(std::max(around.paper.height() / strip_count, 1.0)) {
    for (const Paragraph& paragraph : paragraphs) {
        for (const TextLine& line : paragraph.lines)
            add(body_of(line), true);
    }
    for (const Rect& rule : around.shapes.rules) {
        if (rule.height() > rule.width()) add(rule, false);
    }
    const auto add_box = [&](const Rect& box) {
        for (std::size_t strip = strip_of(box.bottom); strip <= strip_of(box.top); ++strip)
            boxes_[strip].push_back(box);
    };
    for (const Rect& frame : around.shapes.frames) {
        add_box(frame);
        add({frame.left, frame.bottom, frame.left, frame.top}, false);
        add({frame.right, frame.bottom, frame.right, frame.top}, false);
    }
    for (const Rect& picture : around.shapes.pictures)
        add(picture, false);
    for (const Rect& ground : around.shapes.grounds) {
        if (ground.height() > highest_mark) add_box(ground);
        // Cells may have no lines, but grounds that people can tell apart.
        for (const Rect& next : around.shapes.grounds) {
            const double bottom = std::max(ground.bottom, next.bottom);
            const double top = std::min(ground.top, next.top);
            if (std::abs(next.left - ground.right) < thickest_rule && top > bottom)
                add({ground.right, bottom, next.left, top}, false);
        }
    }
}

Edges LineRoom::around(const TextLine& line) const {
    const Rect own = body_of(line);
    // Texts reach into each other a little. A heading may begin before its column and reach into
    // it.
    const double shared = std::min(own.width() / 2, line.shape.size);
    Edges room{-unlimited, unlimited};
    const double size = line.shape.size;
    for (std::size_t strip = strip_of(own.bottom - size); strip <= strip_of(own.top + size);
         ++strip) {
        for (const auto& [place, is_text] : obstacles_[strip]) {
            // In type sizes. Words as near as a blank would be read with the line, but amounts
            // stand closer in narrow columns.
            const double distance = !is_text ? 0.1 : line.is_cell ? 0.4 : 0.6;
            // Letters of columns side by side may reach into each other's lines.
            const double reach = is_text ? 0.4 * size : 0;
            if (place == own || place.bottom >= own.top + reach || place.top + reach <= own.bottom)
                continue;
            if (place.left > own.right - shared && place.right > own.right)
                room.right = std::min(room.right, place.left - distance * line.shape.size);
            if (place.right < own.left + shared && place.left < own.left)
                room.left = std::max(room.left, place.right + distance * line.shape.size);
        }
    }
    return room;
}

Edges LineRoom::margins_of(const TextLine& line, Edges page) const {
    const Rect own = body_of(line);
    for (const Rect& box : boxes_[strip_of(own.bottom)]) {
        // A bar along the edge of the paper leaves less of it to the text beside.
        if (box.right > paper_.right - same_place && box.left > own.right)
            page.right = std::min(page.right, box.left - line.shape.size);
        if (box.left < paper_.left + same_place && box.right < own.left)
            page.left = std::max(page.left, box.right + line.shape.size);
        if (box.intersected(own) != own) continue;
        // What stands further from its frame is in the middle of it, or at its other side.
        const double padding =
            std::min({own.left - box.left, box.right - own.right, line.shape.size});
        page = {std::max(page.left, box.left + padding), std::min(page.right, box.right - padding)};
    }
    return page;
}

std::size_t LineRoom::strip_of(double y) const {
    return static_cast<std::size_t>(
        std::clamp((y - paper_.bottom) / strip_height_, 0.0, double{strip_count - 1}));
}

void LineRoom::add(const Rect& place, bool is_text) {
    if (place.top < paper_.bottom || place.bottom > paper_.top) return;
    for (std::size_t strip = strip_of(place.bottom); strip <= strip_of(place.top); ++strip)
        obstacles_[strip].push_back({place, is_text});
}

}  // namespace orvan::pdf

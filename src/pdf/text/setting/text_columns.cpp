#include "text_columns.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <ranges>
#include <utility>

namespace orvan::pdf {

TextColumn extent_of(const Paragraph& paragraph) {
    const auto lines = paragraph.lines | std::views::transform(&TextLine::shape);
    return {std::ranges::min(lines, {}, &LineShape::left).left, lines.back().baseline,
            std::ranges::max(lines, {}, &LineShape::right).right,
            lines.front().baseline + lines.front().size};
}

TextColumns::TextColumns(const std::vector<Paragraph>& paragraphs) {
    for (const Paragraph& paragraph : paragraphs) {
        if (!paragraph.is_running() || paragraph.lines.front().is_cell) continue;
        const TextColumn column = extent_of(paragraph);
        // Where lines are ragged, each paragraph alone ends before the edge of its column.
        const auto same = std::ranges::find_if(columns_, [&](const TextColumn& other) {
            return std::abs(other.left - column.left) < 0.5 * paragraph.lines[0].shape.size &&
                   std::abs(other.right - column.right) < column.width() / 5;
        });
        TextColumn& known = same == columns_.end() ? columns_.emplace_back(column) : *same;
        known = united(known, column);
    }
}

const TextColumn* TextColumns::around(const Paragraph& paragraph) const {
    const TextColumn own = extent_of(paragraph);
    const double size = paragraph.lines.front().shape.size;
    // The next one above or below it comes first, and of several the narrowest.
    std::map<std::pair<double, double>, const TextColumn*> found;
    for (const TextColumn& column : columns_) {
        if (column.left >= own.left + size || column.right <= own.right - size) continue;
        const double distance = std::max({column.bottom - own.top, own.bottom - column.top, 0.0});
        found.emplace(std::pair(distance, column.width()), &column);
    }
    return found.empty() ? nullptr : found.begin()->second;
}

Rect body_of(const TextLine& line) {
    const double size = line.shape.size;
    return {line.band.left, line.shape.baseline, line.band.right, line.shape.baseline + 0.5 * size};
}

LineRoom::LineRoom(const std::vector<Paragraph>& paragraphs, const Surroundings& around)
    : paper_(around.paper), strip_height_(std::max(around.paper.height() / strip_count, 1.0)) {
    for (const Paragraph& paragraph : paragraphs) {
        for (const TextLine& line : paragraph.lines)
            add(body_of(line), Kind::Text);
    }
    for (const Rect& rule : around.shapes.rules) {
        if (rule.height() > rule.width()) add(rule, Kind::Drawn);
    }
    for (const Rect& frame : around.shapes.frames) {
        add(frame, Kind::Box);
        add({frame.left, frame.bottom, frame.left, frame.top}, Kind::Drawn);
        add({frame.right, frame.bottom, frame.right, frame.top}, Kind::Drawn);
    }
    for (const Rect& picture : around.shapes.pictures)
        add(picture, Kind::Drawn);
    // Words stay on the ground of their column. One that is no higher than a line marks them.
    constexpr double highest_mark = 30;
    for (const Rect& ground : around.shapes.grounds) {
        if (ground.height() > highest_mark) add(ground, Kind::Box);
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
        for (const auto& [place, kind] : places_[strip]) {
            if (kind == Kind::Box) continue;
            const bool is_text = kind == Kind::Text;
            // In type sizes. Words as near as a blank would be read with the line, but amounts
            // stand closer in narrow columns.
            const double distance = !is_text ? 0.1 : line.is_cell ? 0.4 : 0.6;
            // Letters of columns side by side may reach into each other's lines.
            const double reach = is_text ? 0.4 * size : 0;
            if (place.bottom >= own.top + reach || place.top + reach <= own.bottom) continue;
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
    for (const auto& [box, kind] : places_[strip_of(own.bottom)]) {
        if (kind != Kind::Box) continue;
        // A bar along the edge of the paper leaves less of it to the text beside.
        if (box.right > paper_.right - same_place && box.left > own.right)
            page.right = std::min(page.right, box.left - line.shape.size);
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

void LineRoom::add(const Rect& place, Kind kind) {
    if (place.top < paper_.bottom || place.bottom > paper_.top) return;
    for (std::size_t strip = strip_of(place.bottom); strip <= strip_of(place.top); ++strip)
        places_[strip].emplace_back(place, kind);
}

}  // namespace orvan::pdf

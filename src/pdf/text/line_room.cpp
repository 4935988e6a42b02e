/*
 * Finds how far a line could reach to the left and right before it meets something. The
 * constructor files the page's obstacles into horizontal strips by height, and a query looks only
 * through the strips that the line's body touches. Nothing changes after construction, so queries
 * may come in any order.
 */
#include "line_room.h"

#include <algorithm>

namespace orvan::pdf {

Rect body_of(const TextLine& line) {
    const double size = line.shape.size;
    return {line.band.left, line.shape.baseline, line.band.right, line.shape.baseline + 0.5 * size};
}

// Strips are at least 1 high, so that paper without height causes no division by zero.
LineRoom::LineRoom(const std::vector<Paragraph>& paragraphs, const Surroundings& around)
    : paper_(around.paper), strip_height_(std::max(around.paper.height() / strip_count, 1.0)) {
    for (const Paragraph& paragraph : paragraphs) {
        for (const TextLine& line : paragraph.lines)
            add(body_of(line));
    }
    for (const Rect& rule : around.shapes.rules) {
        if (rule.height() > rule.width()) add(rule);
    }
    for (const Rect& frame : around.shapes.frames) {
        add({frame.left, frame.bottom, frame.left, frame.top});
        add({frame.right, frame.bottom, frame.right, frame.top});
    }
    for (const Rect& picture : around.shapes.pictures)
        add(picture);
}

// An obstacle in several strips is met repeatedly, which changes no minimum or maximum. A side
// without obstacles stays unlimited.
LineRoom::Room LineRoom::around(const TextLine& line) const {
    const Rect own = body_of(line);
    const double middle = (own.left + own.right) / 2;
    Room room;
    for (std::size_t strip = strip_of(own.bottom); strip <= strip_of(own.top); ++strip) {
        for (const Rect& place : obstacles_[strip]) {
            if (place == own || place.bottom >= own.top || place.top <= own.bottom) continue;
            // Texts reach into each other a little.
            if (place.left > middle && place.right > own.right)
                room.right = std::min(room.right, place.left);
            if (place.right < middle && place.left < own.left)
                room.left = std::max(room.left, place.right);
        }
    }
    // At size 12, an obstacle that begins at 300 leaves room up to 297.
    const double gap = 0.25 * line.shape.size;
    return {room.left + gap, room.right - gap};
}

// Heights off the paper fall into the first or last strip.
std::size_t LineRoom::strip_of(double y) const {
    return static_cast<std::size_t>(
        std::clamp((y - paper_.bottom) / strip_height_, 0.0, double{strip_count - 1}));
}

void LineRoom::add(const Rect& place) {
    if (place.top < paper_.bottom || place.bottom > paper_.top) return;
    for (std::size_t strip = strip_of(place.bottom); strip <= strip_of(place.top); ++strip)
        obstacles_[strip].push_back(place);
}

}  // namespace orvan::pdf

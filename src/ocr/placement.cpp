/*
 * Turns the box and line of a recognised word, in pixels of the upright picture with y growing
 * downwards, into a baseline origin, direction, width and size in points on the page. place_word
 * leads through it: it places the word in the picture, sets the size, moves the word over its ink,
 * and only then applies the matrix to the page. That matrix first undoes the turning of the
 * picture and then scales it and flips its y axis.
 */
#include "placement.h"

#include <algorithm>
#include <cmath>

namespace orvan::ocr {

namespace {

WordPlace place_in_level_line(const Word& word) {
    const double slope = std::clamp(static_cast<double>(word.line.slope), -0.5, 0.5);
    const double cosine = 1 / std::hypot(1, slope);
    const double sine = std::abs(slope) * cosine;
    // The box stands upright around a word that does not.
    const double width = word.box.width();
    const double height = word.box.height();
    // The box of a slanted word measures width = length * cosine + rise * sine and height = length
    // * sine + rise * cosine; length and rise below solve these two. With the slope held to 0.5,
    // this divisor is at least 0.8 - 0.2 = 0.6.
    const double square = cosine * cosine - sine * sine;
    const double length = std::max((width * cosine - height * sine) / square, width / 2);
    const double rise = std::clamp((height * cosine - width * sine) / square, 0.0, height);
    // Where a line rises, its letters lean to the left of where they stand.
    const double lean = slope < 0 ? rise * sine : 0;
    // The baseline is told at the left edge of the box, so moving right by the lean also moves
    // along the slope.
    return {.origin = {word.box.x0 + lean, word.baseline + lean * slope},
            .direction = {cosine, slope * cosine},
            .width = length};
}

WordPlace place_in_picture(const Word& word) {
    const PixelBox& box = word.box;
    const Line& line = word.line;
    // The descent is measured from the side where the letters have their feet: left for text
    // running down, right for text running up, top for text upside down. The size stays 0 here
    // until place_word sets it.
    switch (line.running) {
        case Running::Down:
            return {{line.box.x0 + line.descent, box.y0}, {0, 1}, box.height()};
        case Running::Up:
            return {{line.box.x1 - line.descent, box.y1}, {0, -1}, box.height()};
        case Running::Left:
            return {{box.x1, line.box.y0 + line.descent}, {-1, 0}, box.width()};
        default:
            return place_in_level_line(word);
    }
}

double size_of(const Word& word) {
    if (word.line.size > 0) return word.line.size;
    const bool stands = word.line.running == Running::Down || word.line.running == Running::Up;
    return stands ? word.box.width() : word.box.height();
}

// Stains and drawings are read as lines whose baseline passes far from some of their words. Moves
// such a word across its line until it lies over its picture.
void keep_over_picture(WordPlace& place, const PixelBox& box) {
    // Across the line towards the tops of its letters: (0, -1) for level text, as y grows
    // downwards, and (1, 0) for text running down.
    const Point up{place.direction.y, -place.direction.x};
    const double height = ((box.x0 + box.x1) / 2 - place.origin.x) * up.x +
                          ((box.y0 + box.y1) / 2 - place.origin.y) * up.y;
    const double shift = height_outside_line(height, place.size);
    place.origin.x += shift * up.x;
    place.origin.y += shift * up.y;
}

}  // namespace

double height_outside_line(double height, double size) {
    constexpr double deepest = -0.2, tallest = 0.75;  // of the line's size
    // For size 40 the range is -8 to 30: a height of 50 gives 20, -18 gives -10, and 12 gives 0.
    // The size must not be negative, or the limits would change places.
    return height - std::clamp(height, deepest * size, tallest * size);
}

Matrix to_drawn_picture(const PictureFrame& frame) {
    switch (frame.orientation) {
        case 90:
            // A point (x, y) goes to (y, width - x): the upper left corner of the turned picture
            // was the lower left one of the drawn picture.
            return {0, -1, 1, 0, 0, frame.width};
        case 180:
            return {-1, 0, 0, -1, frame.width, frame.height};
        case 270:
            return {0, 1, -1, 0, frame.height, 0};
        default:
            return {};
    }
}

PixelBox bounds(const Matrix& matrix, const PixelBox& box) {
    const Rect drawn = matrix.bounds({box.x0, box.y0, box.x1, box.y1});
    return {static_cast<float>(drawn.left), static_cast<float>(drawn.bottom),
            static_cast<float>(drawn.right), static_cast<float>(drawn.top)};
}

Matrix to_page(const PictureFrame& frame) {
    // With scale 2 and a page 800 points high, pixel (100, 200) of an unturned picture lands at
    // (50, 700).
    return to_drawn_picture(frame).then(
        {1 / frame.scale, 0, 0, -1 / frame.scale, 0, frame.page.height});
}

WordPlace place_word(const PictureFrame& frame, const Word& word) {
    WordPlace place = place_in_picture(word);
    place.size = size_of(word);
    keep_over_picture(place, word.box);
    const Matrix matrix = to_page(frame);
    // Taken before the origin is overwritten. One pixel along the baseline becomes 1 / scale
    // points, so multiplying by the scale gives the direction its length of 1 again.
    const Point end =
        matrix.apply({place.origin.x + place.direction.x, place.origin.y + place.direction.y});
    place.origin = matrix.apply(place.origin);
    place.direction = {(end.x - place.origin.x) * frame.scale,
                       (end.y - place.origin.y) * frame.scale};
    place.width /= frame.scale;
    place.size /= frame.scale;
    return place;
}

}  // namespace orvan::ocr

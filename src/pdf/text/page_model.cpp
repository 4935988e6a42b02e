/*
 * Helpers for the geometry of lines: the turn that makes text run from left to right, the outer
 * edges of lines, and a value by its rank.
 */
#include "page_model.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace orvan::pdf {

Matrix turned_for_reading(int direction, bool right_to_left) {
    const double angle = -direction * std::numbers::pi / 180;
    Matrix turn{std::cos(angle), std::sin(angle), -std::sin(angle), std::cos(angle), 0, 0};
    // The cosine of 90 degrees comes out as a tiny number instead of 0; rounding keeps upright
    // edges exact.
    if (direction % 90 == 0) {
        for (double* part : {&turn.a, &turn.b, &turn.c, &turn.d})
            *part = std::round(*part);
    }
    return right_to_left ? turn.then({-1, 0, 0, 1, 0, 0}) : turn;
}

// Needs at least one line.
Edges edges_of(std::span<const LinePlace> lines) {
    return {std::ranges::min(lines, {}, &LinePlace::left).left,
            std::ranges::max(lines, {}, &LinePlace::right).right};
}

// Works on its own copy; `place` counts from 0 and must be below the size: place 1 of 5, 1, 3 is
// 3.
double nth_of(std::vector<double> values, std::size_t place) {
    const auto nth = values.begin() + static_cast<std::ptrdiff_t>(place);
    std::ranges::nth_element(values, nth);
    return *nth;
}

}  // namespace orvan::pdf

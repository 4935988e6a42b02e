#pragma once

#include <cmath>
#include <utility>
#include <vector>

#include "base/pixel_sums.h"
#include "pixels.h"

namespace orvan::pdf {

// Differences that people see, of 255: from what lies around, from the paper, and at first sight.
constexpr int ink_step = 16, tint_step = 8, strong_step = 64;

// Sizes in points.
constexpr double ground_reach = 18;  // around a pixel, to tell ink from paper
constexpr double paint_size = 2;     // no stroke of a pen, but a part of a painted area
constexpr double largest_letter = 20;

// To both sides, without a gap.
template <typename GoesOn>
int length_of_run(const Pixel& from, bool is_level, int most, const GoesOn& goes_on) {
    int length = 1;
    for (const int side : {-1, 1}) {
        for (int i = side; length < most; i += side, ++length)
            if (!goes_on(is_level ? Pixel{from.x + i, from.y} : Pixel{from.x, from.y + i})) break;
    }
    return length;
}

// Tells what is printed in a picture from the paper.
class Ink {
  public:
    Ink(const Image& picture, double scale)
        : picture_(picture),
          scale_(scale),
          area_(area_of(picture)),
          light_(area_.width(), area_.height(), [&](int x, int y) {
              return lightness_at(picture, {x, y});
          }) {}

    // What stands out from its surroundings, where that is not just the edge of a tinted ground,
    // which is there to be written on. On dark ground letters are light.
    bool holds(const Pixel& pixel) const {
        const int ground = ground_at(pixel), step = ground - lightness_at(picture_, pixel);
        return (step > ink_step || (step < -ink_step && ground < 127)) &&
               (std::abs(step) > strong_step || is_thin(pixel));
    }

    // Differs from what lies on both sides.
    bool is_thin(const Pixel& pixel) const {
        const int reach = pixels(2 * paint_size), own = lightness_at(picture_, pixel);
        for (const auto& [right, down] : {std::pair(reach, 0), std::pair(0, reach)}) {
            const Pixel one{pixel.x - right, pixel.y - down},
                other{pixel.x + right, pixel.y + down};
            if (!area_.holds(one.x, one.y) || !area_.holds(other.x, other.y)) continue;
            const auto [less, more] = std::minmax(
                {lightness_at(picture_, one) - own, lightness_at(picture_, other) - own});
            if (less >= tint_step || more <= -tint_step) return true;
        }
        return false;
    }

    // The ink that is here stands out less than half as much in that picture.
    bool is_faded(const Image& other, const Pixel& pixel) const {
        const int ground = ground_at(pixel);
        return 2 * std::abs(lightness_at(other, pixel) - ground) <
               std::abs(lightness_at(picture_, pixel) - ground);
    }

    // More than a quarter of the strokes in this place.
    template <typename Test>
    bool has_many(const morvel::PixelBox& place, const Test& test) const {
        int all = 0, found = 0;
        for (const Pixel& pixel : pixels_in(place.intersected(area_)))
            if (holds(pixel)) ++all, found += test(pixel);
        return 4 * found > all;
    }

    // But for lines, on which people write and sign, and frames: each pixel, row by row.
    std::vector<std::uint8_t> print() const {
        std::vector<std::uint8_t> ink, print;
        for (const Pixel& pixel : pixels_in(area_))
            ink.push_back(holds(pixel));
        const auto is_ink = [&](const Pixel& pixel) {
            return area_.holds(pixel.x, pixel.y) && ink[index(pixel)] != 0;
        };
        for (const Pixel& pixel : pixels_in(area_))
            print.push_back(is_ink(pixel) && !lies_on_line(pixel, is_ink));
        return print;
    }

    std::size_t index(const Pixel& pixel) const {
        return static_cast<std::size_t>(pixel.y) * picture_.width +
               static_cast<std::size_t>(pixel.x);
    }

  private:
    int pixels(double points) const { return static_cast<int>(std::lround(points * scale_)); }

    int ground_at(const Pixel& pixel) const {
        const auto [total, count] = light_.around(pixel.x, pixel.y, pixels(ground_reach));
        return static_cast<int>(total / count);
    }

    // A level or upright one: far longer than thick, unlike what most letters are made of.
    template <typename IsInk>
    bool lies_on_line(const Pixel& pixel, const IsInk& is_ink) const {
        constexpr int slimness = 8;
        constexpr double shortest = 6;  // in points
        const int most = pixels(2 * largest_letter);
        const auto [thickness, length] = std::minmax(
            {length_of_run(pixel, true, most, is_ink), length_of_run(pixel, false, most, is_ink)});
        return length >= slimness * thickness && length >= pixels(shortest);
    }

    const Image& picture_;
    double scale_;
    morvel::PixelBox area_;
    PixelSums light_;
};

}  // namespace orvan::pdf

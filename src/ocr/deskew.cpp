/*
 * Measures how crooked the lines of a scan are, and turns pictures to level them. The measuring
 * collects the dark points of a grey picture and tries slopes, first coarsely and then finely, for
 * the one that gathers the points in the fewest rows. Turning is left to a general routine that
 * goes through the pixels of the new picture and looks up where each came from.
 */
#include "deskew.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

#include "pdfobj/pictures/resample.h"

namespace orvan::ocr {

namespace {

constexpr std::uint32_t widest = 1000;  // finer pictures tell no more

struct DarkPoint {
    float x = 0, y = 0;
};

std::vector<DarkPoint> dark_points(const Image& grey) {
    constexpr std::uint8_t paper = 192;  // that was made white before
    std::vector<DarkPoint> points;
    for (std::uint32_t y = 0; y < grey.height; ++y) {
        for (std::uint32_t x = 0; x < grey.width; ++x) {
            if (grey.pixels[std::size_t{y} * grey.width + x] >= paper) continue;
            points.push_back({static_cast<float>(x), static_cast<float>(y)});
        }
    }
    return points;
}

// Counts the dark points along lines of this slope: where they run as the text does, some hold very
// many and those between them none.
double score_of(const std::vector<DarkPoint>& points, std::uint32_t height, float angle) {
    const float slope = std::tan(angle * std::numbers::pi_v<float> / 180);
    std::vector<std::uint32_t> rows(height + 2);
    for (const DarkPoint& point : points) {
        // Follows the line through the point back to the left edge. At a slope of 0.1 the points
        // (0, 20) and (100, 30) both fall into row 20. Points whose line meets the edge outside of
        // the picture are not counted.
        const float row = std::floor(point.y - slope * point.x + 0.5F);
        if (row >= 0 && row < static_cast<float>(rows.size()))
            ++rows[static_cast<std::size_t>(row)];
    }
    double squares = 0;
    // Squares reward crowding: ten points in one row give 100, but five in each of two rows only
    // 50.
    for (const double count : rows)
        squares += count * count;
    return squares;
}

}  // namespace

float measure_skew(const Image& grey) {
    if (grey.width > widest) {
        // Reckoned in 64 bits, since the product may not fit into 32. A picture of 2480 by 3508
        // becomes 1000 by 1414, and the call below then goes straight on to measuring. A very flat
        // picture keeps at least one row.
        const std::uint64_t height = std::uint64_t{grey.height} * widest / grey.width;
        return measure_skew(pdfobj::scaled_down(
            grey, widest, static_cast<std::uint32_t>(std::max<std::uint64_t>(height, 1))));
    }
    const std::vector<DarkPoint> points = dark_points(grey);
    constexpr double least_share = 0.005;
    if (static_cast<double>(points.size()) <
        least_share * static_cast<double>(grey.pixels.size())) {
        return 0;
    }
    float best_angle = 0;
    double best = score_of(points, grey.height, 0);
    const auto search = [&](float from, float to, float step) {
        for (float angle = from; angle <= to; angle += step) {
            const double score = score_of(points, grey.height, angle);
            // A tie keeps the earlier angle, and the search starts from level, so a picture that
            // favours no slope gives 0.
            if (score <= best) continue;
            best = score;
            best_angle = angle;
        }
    };
    search(-15, 15, 0.5F);
    // Refines within one coarse step to either side. A best of 15 may thus end a little above it,
    // which is_worth_straightening then turns down.
    search(best_angle - 0.5F, best_angle + 0.5F, 0.05F);
    return best_angle;
}

bool is_worth_straightening(float angle) {
    return std::abs(angle) >= 0.4F && std::abs(angle) <= 15;
}

Matrix straightening(std::uint32_t width, std::uint32_t height, float angle) {
    const double radians = angle * std::numbers::pi / 180;
    const double cosine = std::cos(radians);
    const double sine = std::sin(radians);
    const double x = width / 2.0;
    const double y = height / 2.0;
    // With y running downwards this lifts what lies to the right for a positive angle: a line that
    // falls by the angle ends up level. The middle stays where it is.
    return Matrix{1, 0, 0, 1, -x, -y}.then({cosine, -sine, sine, cosine, x, y});
}

Image straightened(const Image& image, float angle) {
    // The opposite angle, because moved wants the way from the new picture back to the old one.
    return moved(image, straightening(image.width, image.height, -angle), image.width,
                 image.height);
}

Image moved(const Image& image, const Matrix& back, std::uint32_t width, std::uint32_t height) {
    const std::size_t channels = image.channels;
    Image out{width, height, image.channels, Bytes(channels * width * height, 255)};
    const auto last_x = static_cast<float>(image.width) - 1;
    const auto last_y = static_cast<float>(image.height) - 1;
    std::uint8_t* target = out.pixels.data();
    for (std::uint32_t row = 0; row < height; ++row) {
        // Pixels are taken at their middles, hence the halves added here and taken off below.
        // Along a row only a and b of the matrix add up, which saves applying it to each pixel.
        const Point begin = back.apply({0.5, row + 0.5});
        for (std::uint32_t column = 0; column < width; ++column, target += channels) {
            const auto x = static_cast<float>(begin.x + back.a * column - 0.5);
            const auto y = static_cast<float>(begin.y + back.b * column - 0.5);
            // Written as a negation so that NaN is left white too. In a picture without pixels the
            // last index is -1, and nothing passes.
            if (!(x >= 0 && x <= last_x && y >= 0 && y <= last_y)) continue;
            const auto left = static_cast<std::uint32_t>(x);
            const auto top = static_cast<std::uint32_t>(y);
            // In the last column and row the neighbour is the pixel itself, so nothing is read
            // beyond the picture.
            const std::size_t right = left + 1 < image.width ? channels : 0;
            const std::size_t below = top + 1 < image.height ? image.width * channels : 0;
            const std::uint8_t* p =
                image.pixels.data() + (std::size_t{top} * image.width + left) * channels;
            const float part_x = x - static_cast<float>(left);
            const float part_y = y - static_cast<float>(top);
            const auto mix = [](float a, float b, float part) { return a + part * (b - a); };
            for (std::size_t i = 0; i < channels; ++i, ++p) {
                // Blends the four pixels around the point, first across and then down: between 100
                // and 200 a quarter of the way gives 125. The half added at the end rounds instead
                // of cutting off.
                target[i] =
                    static_cast<std::uint8_t>(mix(mix(p[0], p[right], part_x),
                                                  mix(p[below], p[below + right], part_x), part_y) +
                                              0.5F);
            }
        }
    }
    return out;
}

}  // namespace orvan::ocr

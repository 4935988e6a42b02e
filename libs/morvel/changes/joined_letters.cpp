#include <algorithm>
#include <cmath>
#include <vector>

#include "outlines.h"
#include "page_pictures.h"

namespace morvel {

using orvan::Image;

namespace {

// Sizes in points.
constexpr double smallest_letter = 3.5;
constexpr double largest_letter = 40;
constexpr double ground_reach = 18;  // around a pixel, to tell ink from paper

// Words of one line are read together unless they stand this much apart, in heights of a letter.
constexpr double column_gap = 1.4;
// A comma hangs below its line this deep, in heights of a letter.
constexpr double tail = 0.35;

// How much darker than what lies around it.
constexpr int ink_step = 60;

// What is printed in a part of a picture, as pieces that hang together: letters, mostly.
class Letters {
  public:
    struct Piece {
        int left, top, right, bottom;  // with the last two
        int ink = 0;                   // pixels
        int width() const { return right - left + 1; }
        int height() const { return bottom - top + 1; }
    };

    Letters(const Image& image, const PixelArea& area, double scale);

    const std::vector<Piece>& pieces() const { return pieces_; }

  private:
    enum class Mark : std::uint8_t { Blank, Ink, Gathered };

    std::size_t index(int x, int y) const {
        return static_cast<std::size_t>(y) * static_cast<std::size_t>(width_) +
               static_cast<std::size_t>(x);
    }
    void find_ink(const Image& image, const PixelArea& area, int reach);
    void gather(int x, int y);

    int width_, height_;
    std::vector<Mark> marks_;
    std::vector<Piece> pieces_;
};

int darkness(const Colour& colour) {
    return 255 - std::min({colour[0], colour[1], colour[2]});
}

Letters::Letters(const Image& image, const PixelArea& area, double scale)
    : width_(area.width()), height_(area.height()) {
    find_ink(image, area, static_cast<int>(std::lround(ground_reach * scale)));
    for (int y = 0; y < height_; ++y) {
        for (int x = 0; x < width_; ++x)
            if (marks_[index(x, y)] == Mark::Ink) gather(x, y);
    }
}

void Letters::find_ink(const Image& image, const PixelArea& area, int reach) {
    // Sums over all that lies above and to the left, which give the mean of any rectangle.
    const auto columns = static_cast<std::size_t>(width_) + 1;
    std::vector<std::int64_t> sums(columns * (static_cast<std::size_t>(height_) + 1));
    const auto sum_at = [&](int x, int y) -> std::int64_t& {
        return sums[static_cast<std::size_t>(y) * columns + static_cast<std::size_t>(x)];
    };
    const auto dark_at = [&](int x, int y) {
        return darkness(colour_at(image, area.left + x, area.top + y));
    };
    for (int y = 0; y < height_; ++y) {
        for (int x = 0; x < width_; ++x) {
            sum_at(x + 1, y + 1) =
                sum_at(x, y + 1) + sum_at(x + 1, y) - sum_at(x, y) + dark_at(x, y);
        }
    }
    marks_.resize(static_cast<std::size_t>(width_) * static_cast<std::size_t>(height_),
                  Mark::Blank);
    for (int y = 0; y < height_; ++y) {
        const int top = std::max(y - reach, 0), bottom = std::min(y + reach, height_);
        for (int x = 0; x < width_; ++x) {
            const int left = std::max(x - reach, 0), right = std::min(x + reach, width_);
            const std::int64_t sum = sum_at(right, bottom) - sum_at(left, bottom) -
                                     sum_at(right, top) + sum_at(left, top);
            const std::int64_t count = std::int64_t{right - left} * (bottom - top);
            if (dark_at(x, y) * count > sum + ink_step * count) marks_[index(x, y)] = Mark::Ink;
        }
    }
}

void Letters::gather(int x, int y) {
    Piece piece{x, y, x, y};
    std::vector<std::pair<int, int>> rest{{x, y}};
    marks_[index(x, y)] = Mark::Gathered;
    while (!rest.empty()) {
        const auto [at_x, at_y] = rest.back();
        rest.pop_back();
        ++piece.ink;
        piece.left = std::min(piece.left, at_x);
        piece.right = std::max(piece.right, at_x);
        piece.top = std::min(piece.top, at_y);
        piece.bottom = std::max(piece.bottom, at_y);
        for (int near_y = std::max(at_y - 1, 0); near_y <= std::min(at_y + 1, height_ - 1);
             ++near_y) {
            for (int near_x = std::max(at_x - 1, 0); near_x <= std::min(at_x + 1, width_ - 1);
                 ++near_x) {
                Mark& other = marks_[index(near_x, near_y)];
                if (other != Mark::Ink) continue;
                other = Mark::Gathered;
                rest.emplace_back(near_x, near_y);
            }
        }
    }
    pieces_.push_back(piece);
}

// Where something was drawn. Counts for any rectangle come from sums over all that lies above and
// to the left.
class Drawn {
  public:
    Drawn(const Image& before, const Image& after, const PixelArea& area)
        : width_(area.width()), height_(area.height()), sums_(index(0, height_ + 1)) {
        for (int y = 0; y < height_; ++y) {
            for (int x = 0; x < width_; ++x) {
                const int left = area.left + x, top = area.top + y;
                const bool is_new = distance(colour_at(before, left, top),
                                             colour_at(after, left, top)) >= visible_step;
                sums_[index(x + 1, y + 1)] = (is_new ? 1 : 0) + sums_[index(x, y + 1)] +
                                             sums_[index(x + 1, y)] - sums_[index(x, y)];
            }
        }
    }

    // With the last two.
    bool is_within(int left, int top, int right, int bottom) const {
        left = std::max(left, 0), top = std::max(top, 0);
        right = std::min(right + 1, width_), bottom = std::min(bottom + 1, height_);
        return sums_[index(right, bottom)] + sums_[index(left, top)] !=
               sums_[index(left, bottom)] + sums_[index(right, top)];
    }

  private:
    std::size_t index(int x, int y) const {
        return static_cast<std::size_t>(y) * (static_cast<std::size_t>(width_) + 1) +
               static_cast<std::size_t>(x);
    }

    int width_, height_;
    std::vector<std::int32_t> sums_;
};

// Not a frame, a ruled line, a picture or a speck of dust.
bool is_letter(const Letters::Piece& piece, double scale) {
    constexpr double least_ink = 0.15;  // of the room it takes
    return piece.height() >= smallest_letter * scale && piece.height() <= largest_letter * scale &&
           piece.ink >= least_ink * piece.width() * piece.height();
}

}  // namespace

bool adds_to_words(const PagePicture& before, const PagePicture& after) {
    const double scale = before.scale;
    const auto area = differing_area(before.image, after.image,
                                     static_cast<int>(std::lround(largest_letter * scale)));
    if (!area) return false;
    const Drawn drawn(before.image, after.image, *area);
    return std::ranges::any_of(
        Letters(before.image, *area, scale).pieces(), [&](const Letters::Piece& letter) {
            if (!is_letter(letter, scale)) return false;
            const int gap = static_cast<int>(std::lround(column_gap * letter.height()));
            const int depth = static_cast<int>(std::lround(tail * letter.height()));
            return drawn.is_within(letter.left - gap, letter.top, letter.right + gap,
                                   letter.bottom + depth);
        });
}

}  // namespace morvel

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>
#include <vector>

#include "page_pictures.h"

namespace morvel {

using orvan::Image;

namespace {

// Sizes in points.
constexpr double smallest_letter = 3.5;
constexpr double largest_letter = 40;
constexpr double ground_reach = 18;  // around a pixel, to tell ink from paper
constexpr double thickest_line = 3;
constexpr double shortest_line = 24;  // longer than the strokes of any text
constexpr double paint_size = 2;      // no stroke of a pen, but a part of a painted area

// Words of one line are read together unless they stand this much apart, in heights of a letter.
constexpr double column_gap = 1.4;
// A comma hangs below its line this deep, in heights of a letter.
constexpr double tail = 0.35;

// Differences that people see, of 255.
constexpr int ink_step = 16;  // from what lies around
constexpr int tint_step = 8;  // from the paper

// Numbers for each pixel, with their sums for any rectangle.
class Sums {
  public:
    template <typename Value>
    Sums(int width, int height, const Value& value)
        : width_(width), height_(height), sums_(index(0, height + 1)) {
        for (int y = 0; y < height; ++y) {
            std::uint32_t row = 0;
            for (int x = 0; x < width; ++x) {
                row += static_cast<std::uint32_t>(value(x, y));
                sums_[index(x + 1, y + 1)] = sums_[index(x + 1, y)] + row;
            }
        }
    }

    struct Sum {
        std::int64_t total, count;
    };
    // With the last two. Sums that run over are right again once they are subtracted.
    Sum within(int left, int top, int right, int bottom) const {
        left = std::max(left, 0), top = std::max(top, 0);
        right = std::min(right + 1, width_), bottom = std::min(bottom + 1, height_);
        if (left >= right || top >= bottom) return {0, 0};
        return {
            static_cast<std::uint32_t>(sums_[index(right, bottom)] - sums_[index(left, bottom)] -
                                       sums_[index(right, top)] + sums_[index(left, top)]),
            std::int64_t{right - left} * (bottom - top)};
    }
    Sum around(int x, int y, int reach) const {
        return within(x - reach, y - reach, x + reach, y + reach);
    }

  private:
    std::size_t index(int x, int y) const {
        return static_cast<std::size_t>(y) * (static_cast<std::size_t>(width_) + 1) +
               static_cast<std::size_t>(x);
    }

    int width_, height_;
    std::vector<std::uint32_t> sums_;
};

// What hangs together: a letter, mostly.
struct Piece {
    int left, top, right, bottom;  // with the last two
    std::vector<std::pair<int, int>> ink = {};
    int width() const { return right - left + 1; }
    int height() const { return bottom - top + 1; }
};

class Assessment {
  public:
    Assessment(const PagePicture& before, const PagePicture& marks)
        : width_(static_cast<int>(before.image.width)),
          height_(static_cast<int>(before.image.height)),
          scale_(before.scale),
          before_(before.image),
          marks_(marks.image),
          unforeseen_(sums_of(MarkColour::Unforeseen)),
          foreseen_(sums_of(MarkColour::Foreseen)),
          dark_(width_, height_, [&](int x, int y) { return darkness(x, y); }) {
        find_ink();
    }

    Harm judge() {
        Harm harm = enters_box() || paints_over_tint() ? Harm::Touched : Harm::Added;
        for (int y = 0; y < height_; ++y) {
            for (int x = 0; x < width_; ++x) {
                if (rest_[index(x, y)] != Ink::None) harm = std::max(harm, harm_to(gather(x, y)));
                if (harm == Harm::Changed) return harm;
            }
        }
        return harm;
    }

  private:
    enum class Ink : std::uint8_t { None, Dark, Light };

    int pixels(double points) const { return static_cast<int>(std::lround(points * scale_)); }
    std::size_t index(int x, int y) const {
        return static_cast<std::size_t>(y) * static_cast<std::size_t>(width_) +
               static_cast<std::size_t>(x);
    }

    bool is_marked(MarkColour colour, int x, int y) const {
        constexpr int palest = 200;
        return marks_.pixels[index(x, y) * 3 + static_cast<std::size_t>(colour)] < palest;
    }
    Sums sums_of(MarkColour colour) const {
        return {width_, height_, [&](int x, int y) { return is_marked(colour, x, y); }};
    }

    // In which all colours differ from each other.
    int darkness(int x, int y) const {
        const std::uint8_t* pixel = &before_.pixels[index(x, y) * 3];
        return 255 - (3 * pixel[0] + 3 * pixel[1] + 2 * pixel[2]) / 8;
    }

    void find_ink() {
        const int reach = pixels(ground_reach);
        ink_.resize(index(0, height_), Ink::None);
        for (int y = 0; y < height_; ++y) {
            for (int x = 0; x < width_; ++x) {
                const auto [total, count] = dark_.around(x, y, reach);
                const std::int64_t step = darkness(x, y) * count - total;
                if (step > ink_step * count) ink_[index(x, y)] = Ink::Dark;
                // On dark ground letters are light.
                if (step < -ink_step * count && total > 128 * count) ink_[index(x, y)] = Ink::Light;
            }
        }
        rest_ = ink_;
    }

    // Leaves the rest.
    Piece gather(int x, int y) {
        Piece piece{x, y, x, y, {{x, y}}};
        const Ink kind = std::exchange(rest_[index(x, y)], Ink::None);
        for (std::size_t next = 0; next < piece.ink.size(); ++next) {
            const auto [at_x, at_y] = piece.ink[next];
            piece.left = std::min(piece.left, at_x), piece.right = std::max(piece.right, at_x);
            piece.top = std::min(piece.top, at_y), piece.bottom = std::max(piece.bottom, at_y);
            for (int i = std::max(at_y - 1, 0); i <= std::min(at_y + 1, height_ - 1); ++i) {
                for (int j = std::max(at_x - 1, 0); j <= std::min(at_x + 1, width_ - 1); ++j) {
                    if (rest_[index(j, i)] != kind) continue;
                    rest_[index(j, i)] = Ink::None;
                    piece.ink.emplace_back(j, i);
                }
            }
        }
        return piece;
    }

    // Not a frame, a ruled line, a bar, a picture or a speck of dust.
    bool is_letter(const Piece& piece) const {
        const double density =
            static_cast<double>(piece.ink.size()) / piece.width() / piece.height();
        const bool is_bar = density > 0.85 && piece.width() > pixels(largest_letter);
        return piece.height() >= smallest_letter * scale_ &&
               piece.height() <= largest_letter * scale_ && density >= 0.15 && !is_bar;
    }

    Harm harm_to(const Piece& piece) const {
        if (!is_letter(piece)) return harm_to_drawing(piece);
        const int gap = static_cast<int>(std::lround(column_gap * piece.height()));
        const int depth = static_cast<int>(std::lround(tail * piece.height()));
        const auto is_joined = [&](const Sums& marks) {
            return marks
                       .within(piece.left - gap, piece.top, piece.right + gap, piece.bottom + depth)
                       .total > 0;
        };
        if (is_joined(unforeseen_)) {
            const bool is_touched =
                unforeseen_.within(piece.left, piece.top, piece.right, piece.bottom + depth).total >
                0;
            return !is_touched && is_beside_line(piece) ? Harm::Touched : Harm::Changed;
        }
        if (!is_joined(foreseen_)) return Harm::None;
        const auto count = [&](MarkColour colour) {
            return std::ranges::count_if(
                piece.ink, [&](const auto& at) { return is_marked(colour, at.first, at.second); });
        };
        const auto size = static_cast<std::ptrdiff_t>(piece.ink.size());
        const std::ptrdiff_t crossed = count(MarkColour::Foreseen);
        if (crossed * 4 > size * 3) return Harm::Changed;
        return crossed > 0 || count(MarkColour::Box) * 2 > size ? Harm::Touched : Harm::None;
    }

    // Not crossed by a few strokes: nothing can be seen between these marks.
    bool is_painted(const Sums& marks, int x, int y) const {
        const auto [total, count] = marks.around(x, y, pixels(paint_size / 2));
        return total == count;
    }

    // People put their signature on lines, and into frames.
    Harm harm_to_drawing(const Piece& piece) const {
        const int thin = pixels(thickest_line);
        const bool is_line = std::min(piece.width(), piece.height()) <= thin;
        std::ptrdiff_t covered = 0, lost = 0;
        for (const auto& [x, y] : piece.ink) {
            const bool is_covered = is_painted(unforeseen_, x, y);
            if (!is_covered && !is_painted(foreseen_, x, y)) continue;
            covered += is_covered;
            lost += !is_line && !lies_on_line(x, y);
        }
        // Where lines cross, they are as thick as long.
        if (lost > 4 * thin * thin) return Harm::Changed;
        return covered > 0 ? Harm::Touched : Harm::None;
    }

    // Of the ink that goes on without a gap.
    int extent(int x, int y, int right, int down) const {
        int length = 1;
        for (const int sign : {-1, 1}) {
            for (int i = sign; length < pixels(shortest_line); i += sign, ++length) {
                const int at_x = x + i * right, at_y = y + i * down;
                const bool is_inside = at_x >= 0 && at_x < width_ && at_y >= 0 && at_y < height_;
                if (!is_inside || ink_[index(at_x, at_y)] == Ink::None) break;
            }
        }
        return length;
    }

    // A level or upright one.
    bool lies_on_line(int x, int y) const {
        const auto [thickness, length] = std::minmax({extent(x, y, 1, 0), extent(x, y, 0, 1)});
        return length == pixels(shortest_line) && thickness <= pixels(thickest_line);
    }

    // People sign on lines, dotted ones too, that begin or end at a word: "For the buyer: ______".
    bool is_beside_line(const Piece& piece) const {
        const int length = pixels(shortest_line), last = piece.bottom + piece.height() / 2;
        for (int y = piece.bottom - piece.height() / 4; y <= std::min(last, height_ - 1); ++y) {
            const auto count_thin = [&](int begin, int end) {
                int count = 0;
                for (int x = std::max(begin, 0); x < std::min(end, width_); ++x)
                    count += ink_[index(x, y)] != Ink::None &&
                             extent(x, y, 0, 1) <= pixels(thickest_line);
                return count;
            };
            if (count_thin(piece.left, piece.right + 1) > 0) continue;  // it runs below the word
            if (6 * count_thin(piece.left - length, piece.left) >= length ||
                6 * count_thin(piece.right + 1, piece.right + 1 + length) >= length) {
                return true;
            }
        }
        return false;
    }

    // Anything else that is no bare paper: the colour that most of it has.
    bool paints_over_tint() const {
        std::array<std::size_t, 256> counts{};
        for (int y = 0; y < height_; ++y) {
            for (int x = 0; x < width_; ++x)
                ++counts[static_cast<std::size_t>(darkness(x, y))];
        }
        const auto paper = std::ranges::max_element(counts) - counts.begin();
        const auto is_tinted = [&](int x, int y) {
            const auto [total, count] = dark_.around(x, y, pixels(paint_size / 2));
            return std::abs(total - paper * count) >= tint_step * count;
        };
        for (int y = 0; y < height_; ++y) {
            for (int x = 0; x < width_; ++x)
                if (is_painted(unforeseen_, x, y) && is_tinted(x, y)) return true;
        }
        return false;
    }

    bool enters_box() const {
        for (int y = 0; y < height_; ++y) {
            for (int x = 0; x < width_; ++x) {
                if (is_marked(MarkColour::Unforeseen, x, y) && is_marked(MarkColour::Box, x, y))
                    return true;
            }
        }
        return false;
    }

    int width_, height_;
    double scale_;
    const Image& before_;
    const Image& marks_;
    Sums unforeseen_, foreseen_, dark_;
    std::vector<Ink> ink_, rest_;  // all of it, and what was not gathered yet
};

}  // namespace

Harm harm_done(const PagePicture& before, const PagePicture& marks) {
    if (marks.image.pixels.empty()) return Harm::None;
    if (before.image.width != marks.image.width || before.image.height != marks.image.height) {
        return Harm::Changed;  // another size of the page
    }
    return Assessment(before, marks).judge();
}

}  // namespace morvel

#include <algorithm>
#include <array>
#include <cmath>
#include <string_view>
#include <utility>
#include <vector>

#include "page_pictures.h"

namespace morvel {

using orvan::Image;

namespace {

// Sizes in points.
constexpr double thickest_line = 3;   // that is drawn to write on, or as a frame
constexpr double shortest_line = 24;  // longer than the strokes of any text
constexpr double largest_letter = 40;
constexpr double ground_reach = 18;  // around a pixel, to tell ink from paper
constexpr double paint_size = 2;     // no stroke of a pen, but a part of a painted area

// What is read as one word or number with a letter stands no farther beside it than this, in its
// heights, or hangs no deeper below its line, like a comma.
struct Reach {
    double beside = 0, below = 0;
};
constexpr Reach unknown_reach{0.4, 0.35};  // of a letter that is only seen
// What is read as one line has no wider gaps, in its heights.
constexpr double widest_gap = 3;

Reach reach_of(char32_t letter) {
    const bool is_digit = '0' <= letter && letter <= '9';
    return is_digit ? Reach{1, 0.35} : Reach{0.4, 0};
}

// Lines to write on are typed with these.
bool is_typed_line(char32_t sign) {
    return std::u32string_view(U"_.-\u2026\u2013\u2014").find(sign) != std::u32string_view::npos;
}

// Differences that people see, of 255.
constexpr int ink_step = 16;  // from what lies around
constexpr int tint_step = 8;  // from the paper, and from what was there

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
    PixelBox box;
    std::vector<std::pair<int, int>> ink = {};
};

class Assessment {
  public:
    explicit Assessment(const PartOfPage& part)
        : part_(part),
          width_(static_cast<int>(part.before.width)),
          height_(static_cast<int>(part.before.height)),
          dark_(width_, height_, [&](int x, int y) { return darkness(part.before, x, y); }) {
        find_news();
        for (std::size_t colour = 0; colour < 3; ++colour) {
            const auto has = [&](const auto& pixels) {
                return Sums(width_, height_,
                            [&](int x, int y) { return pixels[index(x, y)] >> colour & 1; });
            };
            painted_.push_back(has(paint_));
            news_.push_back(has(seen_));
        }
    }

    HarmToPart judge() {
        if (std::ranges::none_of(seen_, [](std::uint8_t colours) { return colours != 0; }))
            return {};
        HarmToPart result{Harm::Added};
        for (const PrintedLine& line : part_.lines) {
            const Harm harm = harm_to(line);
            if (harm == Harm::None) continue;
            result.lines.push_back(line.text);
            result.harm = std::max(result.harm, harm);
        }
        find_ink();
        for (int y = 0; y < height_; ++y) {
            for (int x = 0; x < width_ && result.harm != Harm::Changed; ++x) {
                if (ink_[index(x, y)] != Ink::None)
                    result.harm = std::max(result.harm, harm_to(gather(x, y)));
            }
        }
        if (result.harm == Harm::Added && paints_over_something()) result.harm = Harm::Touched;
        return result;
    }

  private:
    enum class Ink : std::uint8_t { None, Dark, Light };

    int pixels(double points) const { return static_cast<int>(std::lround(points * part_.scale)); }
    std::size_t index(int x, int y) const {
        return static_cast<std::size_t>(y) * static_cast<std::size_t>(width_) +
               static_cast<std::size_t>(x);
    }
    PixelBox cut(const PixelBox& box) const {
        return {std::max(box.left, 0), std::max(box.top, 0), std::min(box.right, width_ - 1),
                std::min(box.bottom, height_ - 1)};
    }

    // What viewers may paint, and what this one shows.
    void find_news() {
        constexpr int palest = 200;
        paint_.resize(index(0, height_));
        for (std::size_t i = 0; i < paint_.size() * 3; ++i)
            paint_[i / 3] |= static_cast<std::uint8_t>((part_.marks.pixels[i] < palest) << i % 3);
        seen_ = paint_;
        for (const auto& [place, colour] : part_.places) {
            const auto bit = static_cast<std::uint8_t>(1 << static_cast<int>(colour));
            const PixelBox box = cut(place);
            for (int y = box.top; y <= box.bottom; ++y) {
                for (int x = box.left; x <= box.right; ++x)
                    if (differs(x, y)) seen_[index(x, y)] |= bit;
            }
        }
    }

    bool differs(int x, int y) const {
        int step = 0;
        for (std::size_t i = index(x, y) * 3, end = i + 3; i < end; ++i)
            step = std::max(step, std::abs(part_.before.pixels[i] - part_.after.pixels[i]));
        return step > tint_step;
    }

    // As the eye weighs colours.
    int darkness(const Image& image, int x, int y) const {
        const std::uint8_t* pixel = &image.pixels[index(x, y) * 3];
        return 255 - (77 * pixel[0] + 150 * pixel[1] + 29 * pixel[2]) / 256;
    }

    // All but ruled lines and frames, on and into which people put their signature.
    void find_ink() {
        const int reach = pixels(ground_reach);
        ink_.resize(index(0, height_), Ink::None);
        for (int y = 0; y < height_; ++y) {
            for (int x = 0; x < width_; ++x) {
                const auto [total, count] = dark_.around(x, y, reach);
                const std::int64_t step = darkness(part_.before, x, y) * count - total;
                if (step > ink_step * count) ink_[index(x, y)] = Ink::Dark;
                // On dark ground letters are light.
                if (step < -ink_step * count && total > 128 * count) ink_[index(x, y)] = Ink::Light;
            }
        }
        std::vector<std::size_t> ruled;
        for (int y = 0; y < height_; ++y) {
            for (int x = 0; x < width_; ++x)
                if (lies_on_line(x, y)) ruled.push_back(index(x, y));
        }
        for (const std::size_t pixel : ruled)
            ink_[pixel] = Ink::None;
    }

    // A level or upright one.
    bool lies_on_line(int x, int y) const {
        if (ink_[index(x, y)] == Ink::None) return false;
        const auto [thickness, length] = std::minmax({extent(x, y, 1, 0), extent(x, y, 0, 1)});
        return length == pixels(shortest_line) && thickness <= pixels(thickest_line);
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

    // Leaves the rest.
    Piece gather(int x, int y) {
        Piece piece{{x, y, x, y}, {{x, y}}};
        PixelBox& box = piece.box;
        const Ink kind = std::exchange(ink_[index(x, y)], Ink::None);
        for (std::size_t next = 0; next < piece.ink.size(); ++next) {
            const auto [at_x, at_y] = piece.ink[next];
            box.left = std::min(box.left, at_x), box.right = std::max(box.right, at_x);
            box.top = std::min(box.top, at_y), box.bottom = std::max(box.bottom, at_y);
            for (int i = std::max(at_y - 1, 0); i <= std::min(at_y + 1, height_ - 1); ++i) {
                for (int j = std::max(at_x - 1, 0); j <= std::min(at_x + 1, width_ - 1); ++j) {
                    if (ink_[index(j, i)] != kind) continue;
                    ink_[index(j, i)] = Ink::None;
                    piece.ink.emplace_back(j, i);
                }
            }
        }
        return piece;
    }

    Harm harm_to(const PrintedLine& line) const {
        int height = 0;
        for (const PrintedLetter& letter : line.letters)
            height = std::max(height, letter.box.height());
        Harm harm = Harm::None;
        for (const PrintedLetter& letter : line.letters) {
            if (!is_typed_line(letter.code))
                harm = std::max(harm, harm_to_letter(letter.box, reach_of(letter.code), height));
        }
        return harm;
    }

    Harm harm_to(const Piece& piece) const {
        const int thin = pixels(thickest_line);
        const bool is_side = piece.box.width() <= thin && piece.box.height() > 4 * thin;
        if (piece.box.height() <= thin || is_side) return Harm::None;  // of a frame, or a speck
        const int size = std::max(piece.box.width(), piece.box.height());
        if (size > pixels(largest_letter)) return harm_to_drawing(piece);
        return harm_to_letter(piece.box, is_known(piece.box) ? Reach{} : unknown_reach,
                              piece.box.height());
    }

    Harm harm_to_letter(const PixelBox& letter, const Reach& reach, int line_height) const {
        const int beside = static_cast<int>(reach.beside * letter.height());
        const int below = static_cast<int>(reach.below * letter.height());
        if (comes_near(letter, MarkColour::Unforeseen, beside, below) || is_hidden(letter)) {
            return Harm::Changed;
        }
        const int gap =
            std::min(static_cast<int>(widest_gap * line_height), pixels(largest_letter));
        const bool is_touched = comes_near(letter, MarkColour::Unforeseen, gap) ||
                                comes_near(letter, MarkColour::Foreseen, gap) ||
                                comes_near(letter, MarkColour::Filling, beside, below);
        return is_touched ? Harm::Touched : Harm::None;
    }

    Harm harm_to_drawing(const Piece& piece) const {
        constexpr double most_lost = 36;  // in square points
        const auto lost = std::ranges::count_if(piece.ink, [&](const auto& pixel) {
            const auto [x, y] = pixel;
            const bool is_gone = seen_[index(x, y)] != 0 &&
                                 2 * darkness(part_.after, x, y) < darkness(part_.before, x, y);
            return is_gone || is_painted(x, y);
        });
        if (static_cast<double>(lost) > most_lost * part_.scale * part_.scale) return Harm::Changed;
        return lost > 0 ? Harm::Touched : Harm::None;
    }

    static bool overlap(const PixelBox& a, const PixelBox& b) {
        return a.left < b.right && b.left < a.right && a.top < b.bottom && b.top < a.bottom;
    }

    bool is_known(const PixelBox& piece) const {
        return std::ranges::any_of(part_.lines, [&](const PrintedLine& line) {
            return std::ranges::any_of(line.letters, [&](const PrintedLetter& letter) {
                return overlap(letter.box, piece);
            });
        });
    }

    bool comes_near(const PixelBox& letter, MarkColour colour, int beside, int below = 0) const {
        return news_[static_cast<std::size_t>(colour)]
                   .within(letter.left - beside, letter.top, letter.right + beside,
                           letter.bottom + below)
                   .total > 0;
    }

    // Not crossed by a few strokes: nothing can be seen between these marks.
    bool is_painted(MarkColour colour, int x, int y) const {
        const auto [total, count] =
            painted_[static_cast<std::size_t>(colour)].around(x, y, pixels(paint_size / 2));
        return total == count;
    }
    bool is_painted(int x, int y) const {
        return is_painted(MarkColour::Unforeseen, x, y) || is_painted(MarkColour::Foreseen, x, y) ||
               is_painted(MarkColour::Filling, x, y);
    }

    // Some of its strokes are gone, here or in another viewer, or can hardly be told from what is
    // around them.
    bool is_hidden(const PixelBox& letter) const {
        const PixelBox box = cut(letter);
        const bool has_changed = std::ranges::any_of(news_, [&](const Sums& news) {
            return news.within(box.left, box.top, box.right, box.bottom).total > 0;
        });
        if (!has_changed) return false;
        const int ground = ground_around(box);
        std::int64_t size = 0, lost = 0, former = 0, present = 0, rest = 0, rest_size = 0;
        for (int y = box.top; y <= box.bottom; ++y) {
            for (int x = box.left; x <= box.right; ++x) {
                const int before = darkness(part_.before, x, y) - ground;
                const int after = darkness(part_.after, x, y) - ground;
                if (std::abs(before) < ink_step) {
                    rest += after, ++rest_size;
                    continue;
                }
                const int sign = before > 0 ? 1 : -1;
                ++size, former += before, present += after;
                lost += 2 * sign * after < sign * before || is_painted(x, y);
            }
        }
        if (size == 0) return false;
        constexpr int faintest = 4;  // of its contrast before
        const bool is_faint =
            rest_size > 0 &&
            faintest * std::abs(present / size - rest / rest_size) < std::abs(former / size);
        return lost * 4 > size || is_faint;
    }

    int ground_around(const PixelBox& letter) const {
        const int margin = letter.height() / 4 + 1;
        const PixelBox box = cut({letter.left - margin, letter.top - margin, letter.right + margin,
                                  letter.bottom + margin});
        std::array<int, 256> counts{};
        for (int y = box.top; y <= box.bottom; ++y) {
            for (int x = box.left; x <= box.right; ++x)
                ++counts[static_cast<std::size_t>(darkness(part_.before, x, y))];
        }
        return static_cast<int>(std::ranges::max_element(counts) - counts.begin());
    }

    // That is no bare paper, which has the colour that is there most.
    bool paints_over_something() const {
        std::array<std::size_t, 256> counts{};
        for (int y = 0; y < height_; ++y) {
            for (int x = 0; x < width_; ++x)
                ++counts[static_cast<std::size_t>(darkness(part_.before, x, y))];
        }
        const auto paper = std::ranges::max_element(counts) - counts.begin();
        const auto is_tinted = [&](int x, int y) {
            const auto [total, count] = dark_.around(x, y, pixels(paint_size / 2));
            return std::abs(total - paper * count) >= tint_step * count;
        };
        for (int y = 0; y < height_; ++y) {
            for (int x = 0; x < width_; ++x)
                if (is_painted(MarkColour::Unforeseen, x, y) && is_tinted(x, y)) return true;
        }
        return false;
    }

    const PartOfPage& part_;
    int width_, height_;
    Sums dark_;
    std::vector<std::uint8_t> paint_, seen_;  // a bit for each colour of marks
    std::vector<Sums> painted_, news_;        // of these
    std::vector<Ink> ink_;                    // that was not gathered yet
};

}  // namespace

HarmToPart harm_done(const PartOfPage& part) {
    return Assessment(part).judge();
}

}  // namespace morvel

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
constexpr double ground_reach = 18;  // around a pixel, to tell ink from paper
constexpr double paint_size = 2;     // no stroke of a pen, but a part of a painted area

// What is read as one line has no wider gaps, in its heights and in points.
constexpr double widest_gap = 3, widest_gap_in_points = 40;

// What is read as one word or number with a letter stands no farther beside it than this, in its
// heights, or hangs no deeper below its line, like a comma.
struct Reach {
    double beside = 0, below = 0;
    double filled = 0;  // beside it, of values in fields: labels stand closer
};

bool is_digit(char32_t letter) {
    return U'0' <= letter && letter <= U'9';
}

Reach reach_of(char32_t letter) {
    return is_digit(letter) ? Reach{1, 0.35, widest_gap} : Reach{0.4, 0, 0.4};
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
        for (const PixelBox& note : part_.notes)
            result.harm = std::max(result.harm, harm_beside(note, 0, 0, 0, 0));
        for (const PrintedLine& line : part_.lines) {
            const Harm harm = harm_to(line);
            if (harm == Harm::None) continue;
            result.lines.push_back(line.text);
            result.harm = std::max(result.harm, harm);
        }
        if (result.harm != Harm::Changed)
            result.harm = std::max(result.harm, harm_to_unknown_print());
        if (result.harm == Harm::Added && paints_over_something()) result.harm = Harm::Touched;
        return result;
    }

  private:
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

    // Of which there is no text, as in a scan. People put their signature on lines, ruled or
    // dotted, and into frames: these are no print, and neither is dust.
    Harm harm_to_unknown_print() const {
        constexpr double word_gap = 2, line_gap = 30, dot = 1.8, most_lost = 4;  // in points
        const std::vector<std::uint8_t> ink = find_ink();
        const Sums sums(width_, height_, [&](int x, int y) {
            return ink[index(x, y)] != 0 && !lies_on_line(ink, x, y);
        });
        const double square_point = part_.scale * part_.scale;
        Harm harm = Harm::None;
        int lost = 0;
        for (int y = 0; y < height_; ++y) {
            for (int x = 0; x < width_; ++x) {
                const bool is_print =
                    sums.around(x, y, 0).total > 0 &&
                    static_cast<double>(sums.around(x, y, pixels(1.5)).total) > dot * square_point;
                if (!is_print) continue;
                lost += is_lost(x, y);
                if (lost > most_lost * square_point) return Harm::Changed;
                harm = std::max(harm, harm_beside({x, y, x, y}, pixels(word_gap), 0,
                                                  pixels(line_gap), pixels(word_gap)));
            }
        }
        return harm;
    }

    // But for the letters of known lines.
    std::vector<std::uint8_t> find_ink() const {
        std::vector<std::uint8_t> ink(index(0, height_));
        for (int y = 0; y < height_; ++y) {
            for (int x = 0; x < width_; ++x)
                ink[index(x, y)] = is_ink(x, y);
        }
        for (const PrintedLine& line : part_.lines) {
            for (const PrintedLetter& letter : line.letters) {
                const PixelBox& around = letter.box;
                const PixelBox box =
                    cut({around.left - 2, around.top - 2, around.right + 2, around.bottom + 2});
                for (int y = box.top; y <= box.bottom; ++y) {
                    for (int x = box.left; x <= box.right; ++x)
                        ink[index(x, y)] = 0;
                }
            }
        }
        return ink;
    }

    // What stands out from its surroundings. On dark ground letters are light.
    bool is_ink(int x, int y) const {
        const int ground = ground_at(x, y), step = darkness(part_.before, x, y) - ground;
        return step > ink_step || (step < -ink_step && ground > 128);
    }

    int ground_at(int x, int y) const {
        const auto [total, count] = dark_.around(x, y, pixels(ground_reach));
        return static_cast<int>(total / count);
    }

    // Here or in another viewer.
    bool is_lost(int x, int y) const {
        const int ground = ground_at(x, y);
        return is_painted(x, y) ||
               (seen_[index(x, y)] != 0 && 2 * std::abs(darkness(part_.after, x, y) - ground) <
                                               std::abs(darkness(part_.before, x, y) - ground));
    }

    // A level or upright one, or the side of a frame: far longer than thick, unlike what letters
    // are made of.
    bool lies_on_line(const std::vector<std::uint8_t>& ink, int x, int y) const {
        constexpr double shortest = 6;  // in points
        constexpr int slimness = 8;
        const auto extent = [&](int right, int down) {
            return length_of_run(x, y, right, down, pixels(4 * shortest),
                                 [&](int at_x, int at_y) { return ink[index(at_x, at_y)] != 0; });
        };
        const auto [thickness, length] = std::minmax({extent(1, 0), extent(0, 1)});
        return length >= slimness * thickness && length >= pixels(shortest);
    }

    // To both sides, without a gap.
    template <typename GoesOn>
    int length_of_run(int x, int y, int right, int down, int most, const GoesOn& goes_on) const {
        int length = 1;
        for (const int sign : {-1, 1}) {
            for (int i = sign; length < most; i += sign, ++length) {
                const int at_x = x + i * right, at_y = y + i * down;
                const bool is_inside = at_x >= 0 && at_x < width_ && at_y >= 0 && at_y < height_;
                if (!is_inside || !goes_on(at_x, at_y)) break;
            }
        }
        return length;
    }

    Harm harm_to(const PrintedLine& line) const {
        int height = 0;
        for (const PrintedLetter& letter : line.letters)
            height = std::max(height, letter.box.height());
        Harm harm = Harm::None;
        for (const PrintedLetter& letter : line.letters) {
            if (is_typed_line(letter.code)) continue;
            const Harm to_letter = harm_to_letter(letter.box, reach_of(letter.code), height);
            const bool is_frame = to_letter == Harm::Changed && !is_digit(letter.code) &&
                                  is_only_framed(letter.box, height);
            harm = std::max(harm, is_frame ? Harm::Touched : to_letter);
        }
        return harm;
    }

    // Frames of signatures touch letters from above or below. Nobody reads lines with them that are
    // so much longer, but a digit could still become another one.
    bool is_only_framed(const PixelBox& letter, int line_height) const {
        if (is_hidden(letter)) return false;
        const int edge = letter.height() / 4, gap = gap_of(reach_of(U'a').beside, letter.height());
        const int shortest = static_cast<int>(widest_gap * line_height);
        const PixelBox box =
            cut({letter.left - gap, letter.top, letter.right + gap, letter.bottom});
        for (int y = box.top; y <= box.bottom; ++y) {
            const bool is_inside = letter.top + edge <= y && y <= letter.bottom - edge;
            for (int x = box.left; x <= box.right; ++x) {
                if (!is_unforeseen(x, y)) continue;
                const bool is_seen = differs(x, y);
                const auto goes_on = [&](int at_x, int at_y) {
                    return is_unforeseen(at_x, at_y) &&
                           (!is_seen || differs(at_x, at_y) || is_ink(at_x, at_y));
                };
                if (is_inside || (is_ink(x, y) && is_lost(x, y)) ||
                    (length_of_run(x, y, 1, 0, shortest, goes_on) < shortest &&
                     length_of_run(x, y, 0, 1, shortest, goes_on) < shortest)) {
                    return false;
                }
            }
        }
        return true;
    }

    bool is_unforeseen(int x, int y) const {
        return (seen_[index(x, y)] >> static_cast<int>(MarkColour::Unforeseen) & 1) != 0;
    }

    int gap_of(double heights, int height) const {
        return std::min(static_cast<int>(heights * height), pixels(widest_gap_in_points));
    }

    Harm harm_to_letter(const PixelBox& letter, const Reach& reach, int line_height) const {
        if (is_hidden(letter)) return Harm::Changed;
        return harm_beside(letter, gap_of(reach.beside, letter.height()),
                           gap_of(reach.below, letter.height()), gap_of(widest_gap, line_height),
                           gap_of(reach.filled, letter.height()));
    }

    // From what is new: so near that it is read as one word or number with it, or in its line.
    Harm harm_beside(const PixelBox& print, int word_gap, int below, int line_gap,
                     int filled_gap) const {
        const auto comes_near = [&](MarkColour colour, int gap, int depth) {
            return news_[static_cast<std::size_t>(colour)]
                       .within(print.left - gap, print.top, print.right + gap, print.bottom + depth)
                       .total > 0;
        };
        if (comes_near(MarkColour::Unforeseen, word_gap, below)) return Harm::Changed;
        const bool is_touched = comes_near(MarkColour::Unforeseen, line_gap, 0) ||
                                comes_near(MarkColour::Foreseen, line_gap, 0) ||
                                comes_near(MarkColour::Filling, filled_gap, below);
        return is_touched ? Harm::Touched : Harm::None;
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

    // Some of its strokes are gone, or can hardly be told from what is around them.
    bool is_hidden(const PixelBox& letter) const {
        struct Tone {
            std::int64_t before = 0, after = 0, count = 0;
        } print, paper;
        std::int64_t lost = 0;
        const PixelBox box = cut(letter);
        for (int y = box.top; y <= box.bottom; ++y) {
            for (int x = box.left; x <= box.right; ++x) {
                const bool is_print = is_ink(x, y);
                Tone& tone = is_print ? print : paper;
                tone.before += darkness(part_.before, x, y);
                tone.after += darkness(part_.after, x, y);
                ++tone.count;
                lost += is_print && is_lost(x, y);
            }
        }
        if (print.count == 0 || paper.count == 0) return lost > 0;
        constexpr int faintest = 4;  // of its contrast before
        const auto before = print.before / print.count - paper.before / paper.count;
        const auto after = print.after / print.count - paper.after / paper.count;
        return 4 * lost > print.count || faintest * std::abs(after) < std::abs(before);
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
};

}  // namespace

HarmToPart harm_done(const PartOfPage& part) {
    return Assessment(part).judge();
}

}  // namespace morvel

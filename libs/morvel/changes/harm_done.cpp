#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <utility>
#include <vector>

#include "additions.h"
#include "page_ink.h"

namespace morvel {

using orvan::Image;

namespace {

// Sizes in points.
constexpr double ground_reach = 18;  // around a pixel, to tell ink from paper
constexpr double paint_size = 2;     // no stroke of a pen, but a part of a painted area

// What is read as one line has no wider gaps, in its heights and in points.
constexpr double widest_gap = 3, widest_gap_in_points = 40;
constexpr double between_letters = 0.6;  // what stands nearer is read as one word
constexpr double largest_letter = 20;    // in points, but for those whose text is known

// A letter, or a part of a drawing. Its ink alone tells that it is there: fonts can call their
// letters whatever they like, and scans call them nothing.
struct Sign {
    struct Span {
        std::size_t begin = 0, end = 0;
    };
    PixelBox box;
    bool is_drawing = false;  // far larger than letters are
    bool is_digit = false;    // by its text, which can only make the judgement stricter
    bool is_upright = false;  // in a line that runs up or down
    int line_height = 0;
    bool is_joined = false;                  // something new is read with it
    std::map<std::size_t, Span> texts = {};  // by their lines

    int height() const { return is_upright ? box.width() : box.height(); }
    int full_height() const { return std::max(line_height, height()); }
};

constexpr std::uint8_t of_letter = 2;  // ink where a letter is known to stand

std::string with_words_around(const std::string& line, const Sign::Span& text) {
    constexpr std::size_t around = 25;
    const std::size_t before =
        text.begin > around ? line.rfind(' ', text.begin - around) : line.npos;
    const std::size_t begin = before == line.npos ? 0 : before + 1;
    const std::size_t end = std::min(line.find(' ', text.end + around), line.size());
    return (begin > 0 ? "\u2026" : "") + line.substr(begin, end - begin) +
           (end < line.size() ? "\u2026" : "");
}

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
            if (comes_near(MarkColour::Unforeseen, note)) result.harm = Harm::Changed;
        std::map<std::size_t, Sign::Span> touched;
        std::vector<Sign> signs = find_signs();
        for (const Addition& addition : find_additions(part_))
            join(addition, signs);
        for (const Sign& sign : signs) {
            const Harm harm = harm_to(sign);
            result.harm = std::max(result.harm, harm);
            if (harm == Harm::None) continue;
            for (const auto& [line, text] : sign.texts) {
                const auto [known, is_new] = touched.emplace(line, text);
                known->second = {std::min(known->second.begin, text.begin),
                                 std::max(known->second.end, text.end)};
            }
        }
        for (const auto& [line, text] : touched)
            result.lines.push_back(with_words_around(part_.lines[line].text, text));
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

    bool differs(int x, int y) const { return difference_at(part_, index(x, y)) > tint_step; }

    // As the eye weighs colours.
    int darkness(const Image& image, int x, int y) const {
        const std::uint8_t* pixel = &image.pixels[index(x, y) * 3];
        return 255 - (77 * pixel[0] + 150 * pixel[1] + 29 * pixel[2]) / 256;
    }

    // Those around what is new. People put their signature on lines, ruled or dotted, and into
    // frames: these are no signs, and neither are dashes and dust.
    std::vector<Sign> find_signs() const {
        constexpr double thinnest = 2, part_of_drawing = 4;  // in points
        std::vector<std::uint8_t> ink(index(0, height_)), print(ink.size());
        for (int y = 0; y < height_; ++y) {
            for (int x = 0; x < width_; ++x)
                ink[index(x, y)] = is_ink(x, y);
        }
        for (const PrintedLine& line : part_.lines) {
            for (const PrintedLetter& letter : line.letters) {
                const PixelBox box = cut(letter.box);
                for (int y = box.top; y <= box.bottom; ++y) {
                    for (int x = box.left; x <= box.right; ++x)
                        if (ink[index(x, y)] != 0) ink[index(x, y)] = of_letter;
                }
            }
        }
        for (int y = 0; y < height_; ++y) {
            for (int x = 0; x < width_; ++x)
                print[index(x, y)] = ink[index(x, y)] != 0 && !lies_on_line(ink, x, y);
        }
        const Sums sums(width_, height_, [&](int x, int y) { return print[index(x, y)]; });
        std::vector<Sign> signs;
        for (int y = 0; y < height_; ++y) {
            for (int x = 0; x < width_; ++x) {
                if (print[index(x, y)] == 0) continue;
                const std::vector<PixelBox> piece = take_piece(print, width_, x, y);
                Sign sign{piece.front()};
                for (const PixelBox& pixel : piece)
                    sign.box = united(sign.box, pixel);
                if (!has_news_around(sign.box) || is_edge(piece)) continue;
                const int shorter = std::min(sign.box.width(), sign.box.height());
                find_text(sign);
                sign.is_upright |= is_upright(sign.box, sums);
                // An "I" is thin as well.
                if ((sign.texts.empty() ? shorter : sign.height()) < pixels(thinnest)) continue;
                sign.is_drawing = shorter > pixels(largest_letter) && sign.texts.empty();
                if (!sign.is_drawing) {
                    signs.push_back(std::move(sign));
                    continue;
                }
                std::map<std::pair<int, int>, PixelBox> parts;
                const int size = pixels(part_of_drawing);
                for (const PixelBox& pixel : piece) {
                    const std::pair place(pixel.left / size, pixel.top / size);
                    PixelBox& part = parts.try_emplace(place, pixel).first->second;
                    part = united(part, pixel);
                }
                for (const auto& [place, part] : parts)
                    signs.push_back({part, true});
            }
        }
        return signs;
    }

    // In its row or column, or around it.
    bool has_news_around(const PixelBox& box) const {
        const int far = pixels(widest_gap_in_points);
        const auto [left, top, right, bottom] = box;
        return std::ranges::any_of(
            std::array{MarkColour::Unforeseen, MarkColour::Foreseen, MarkColour::Filling},
            [&](MarkColour colour) {
                return comes_near(colour, {0, top - far, width_, bottom + far}) ||
                       comes_near(colour, {left - far, 0, right + far, height_});
            });
    }

    // What is no larger than a word is read with the next letters in its row, however far away they
    // are, or else with the lines above and below it. Signatures are higher, and no ticks.
    static void join(const Addition& addition, std::vector<Sign>& signs) {
        constexpr double highest_word = 1.5, widest_tick = 3, double_spacing = 2;  // in lines
        std::array<std::pair<int, Sign*>, 2> next{};
        std::vector<Sign*> in_next_lines;
        for (Sign& sign : signs) {
            if (sign.is_drawing) continue;
            const PixelBox word = along(addition.box, sign), letter = along(sign.box, sign);
            const int height = sign.full_height();
            if (addition.is_seen && word.height() > highest_word * height &&
                word.width() > widest_tick * height) {
                continue;
            }
            // A minus, a point.
            const bool is_small = 2 * word.height() < height && word.width() < height;
            if (addition.colour == MarkColour::Filling && !(is_small && sign.is_digit)) continue;
            const int above = std::max(letter.top - word.bottom, word.top - letter.bottom);
            const int beside = std::max(letter.left - word.right, word.left - letter.right);
            if (above < 0) {
                auto& [distance, nearest] = next[letter.left > word.left ? 1 : 0];
                if (nearest == nullptr || beside < distance) nearest = &sign, distance = beside;
            } else if (beside < 0 && above <= double_spacing * height) {
                in_next_lines.push_back(&sign);
            }
        }
        const bool is_alone = next[0].second == nullptr && next[1].second == nullptr;
        for (const auto& [distance, sign] : next)
            if (sign != nullptr) sign->is_joined = true;
        for (Sign* sign : in_next_lines)
            sign->is_joined |= is_alone;
    }

    // As if the sign stood in a level line.
    static PixelBox along(const PixelBox& box, const Sign& sign) {
        return sign.is_upright ? PixelBox{box.top, box.left, box.bottom, box.right} : box;
    }

    void find_text(Sign& sign) const {
        const auto area = [](const PixelBox& box) {
            return std::int64_t{std::max(box.width(), 0)} * std::max(box.height(), 0);
        };
        for (std::size_t line = 0; line < part_.lines.size(); ++line) {
            int height = 0;
            for (const PrintedLetter& letter : part_.lines[line].letters) {
                height = std::max(height, letter.box.height());
                const PixelBox common{std::max(letter.box.left, sign.box.left),
                                      std::max(letter.box.top, sign.box.top),
                                      std::min(letter.box.right, sign.box.right),
                                      std::min(letter.box.bottom, sign.box.bottom)};
                if (common.width() <= 0 || common.height() <= 0 ||
                    2 * area(common) < std::min(area(letter.box), area(sign.box))) {
                    continue;
                }
                Sign::Span& text =
                    sign.texts.try_emplace(line, letter.text, letter.text).first->second;
                text.end = letter.text;
                sign.is_digit |= U'0' <= letter.code && letter.code <= U'9';
            }
            if (!sign.texts.contains(line)) continue;
            sign.line_height = std::max(sign.line_height, height);
            const PixelBox& first = part_.lines[line].letters.front().box;
            const PixelBox& last = part_.lines[line].letters.back().box;
            sign.is_upright |= std::abs(first.left - last.left) < std::abs(first.top - last.top);
        }
    }

    // The next letters of its line stand nearer than the next line.
    bool is_upright(const PixelBox& box, const Sums& print) const {
        const int gap = std::max(box.width(), box.height()) / 4 + 1;
        const auto count = [&](int beside, int above) {
            return print
                .within(box.left - beside, box.top - above, box.right + beside, box.bottom + above)
                .total;
        };
        const auto own = count(0, 0);
        return count(gap, 0) == own && count(0, gap) > own;
    }

    // What stands out from its surroundings. On dark ground letters are light.
    bool is_ink(int x, int y) const {
        const int ground = ground_at(x, y), step = darkness(part_.before, x, y) - ground;
        return step > ink_step || (step < -ink_step && ground > 128);
    }

    // Of a tinted ground, which is there to be written on.
    bool is_edge(std::span<const PixelBox> piece) const {
        return std::ranges::none_of(piece, [&](const PixelBox& pixel) {
            const auto [x, y, right, bottom] = pixel;
            return std::abs(darkness(part_.before, x, y) - ground_at(x, y)) > strong_step ||
                   is_thin(x, y);
        });
    }

    // Differs from what lies on both sides.
    bool is_thin(int x, int y) const {
        const int reach = pixels(2 * paint_size), own = darkness(part_.before, x, y);
        for (const auto& [right, down] : {std::pair(reach, 0), std::pair(0, reach)}) {
            if (x < right || y < down || x + right >= width_ || y + down >= height_) continue;
            const int one = darkness(part_.before, x - right, y - down) - own;
            const int other = darkness(part_.before, x + right, y + down) - own;
            if (std::min(one, other) >= tint_step || std::max(one, other) <= -tint_step)
                return true;
        }
        return false;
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

    // A level or upright one, or the side of a frame: far longer than thick, unlike what most
    // letters are made of.
    bool lies_on_line(const std::vector<std::uint8_t>& ink, int x, int y) const {
        constexpr int slimness = 8;
        const double shortest = ink[index(x, y)] == of_letter ? largest_letter : 6;  // in points
        const auto extent = [&](int right, int down) {
            return length_of_run(x, y, right, down, pixels(2 * largest_letter),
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

    Harm harm_to(const Sign& sign) const {
        constexpr double between_digits = 1, under_digits = 0.35;
        constexpr double beside_drawing = 2;  // in points, the others in heights
        if (is_hidden(sign.box)) return Harm::Changed;
        const auto gap = [&](double heights) { return gap_of(heights, sign.height()); };
        const auto around = [&](int beside, int below = 0) {
            const auto [left, top, right, bottom] = sign.box;
            return sign.is_upright ? PixelBox{left, top - beside, right, bottom + beside}
                                   : PixelBox{left - beside, top, right + beside, bottom + below};
        };
        const PixelBox number = around(gap(between_digits), gap(under_digits));  // for a comma
        const PixelBox word = sign.is_drawing ? around(pixels(beside_drawing))
                              : sign.is_digit ? number
                                              : around(gap(between_letters));
        if (comes_near(MarkColour::Unforeseen, word))
            return !sign.is_digit && !sign.is_upright && is_only_framed(sign.box) ? Harm::Touched
                                                                                  : Harm::Changed;
        const PixelBox line = around(gap_of(widest_gap, sign.full_height()));
        const auto is_within_line = [&](MarkColour colour) { return comes_near(colour, line); };
        // Labels stand beside signatures and the values in fields. What is no text of the page can
        // be an amount in another field.
        const bool is_value = sign.texts.empty() && !sign.is_drawing;
        const bool is_touched = sign.is_joined ||
                                comes_near(MarkColour::Filling, is_value ? number : word) ||
                                comes_near(MarkColour::Foreseen, word) ||
                                (sign.is_digit && (is_within_line(MarkColour::Unforeseen) ||
                                                   is_within_line(MarkColour::Foreseen) ||
                                                   is_within_line(MarkColour::Filling)));
        return is_touched ? Harm::Touched : Harm::None;
    }

    // Frames of signatures touch letters from outside. Nobody reads lines with them that are so
    // much longer, but a digit could still become another one.
    bool is_only_framed(const PixelBox& letter) const {
        const int edge = letter.height() / 4, gap = gap_of(between_letters, letter.height());
        const int shortest = static_cast<int>(widest_gap * letter.height());
        const PixelBox box =
            cut({letter.left - gap, letter.top, letter.right + gap, letter.bottom});
        for (int y = box.top; y <= box.bottom; ++y) {
            const bool is_inside = letter.top + edge <= y && y <= letter.bottom - edge;
            for (int x = box.left; x <= box.right; ++x) {
                if (!is_unforeseen(x, y)) continue;
                const bool is_beside = x < letter.left || x > letter.right;
                const bool is_seen = differs(x, y);
                const auto goes_on = [&](int at_x, int at_y) {
                    return is_unforeseen(at_x, at_y) &&
                           (!is_seen || differs(at_x, at_y) || is_ink(at_x, at_y));
                };
                if ((is_inside && !is_beside) || (is_ink(x, y) && is_lost(x, y)) ||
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

    bool comes_near(MarkColour colour, const PixelBox& box) const {
        return news_[static_cast<std::size_t>(colour)]
                   .within(box.left, box.top, box.right, box.bottom)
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

    // Pale grounds are there to be written on: boxes for signatures have them. What is dark beside
    // the paper, which has the colour that is there most, is a drawing.
    bool paints_over_something() const {
        std::array<std::size_t, 256> counts{};
        for (int y = 0; y < height_; ++y) {
            for (int x = 0; x < width_; ++x)
                ++counts[static_cast<std::size_t>(darkness(part_.before, x, y))];
        }
        const auto paper = std::ranges::max_element(counts) - counts.begin();
        const auto is_something = [&](int x, int y) {
            return is_thin(x, y) || std::abs(darkness(part_.before, x, y) - paper) > strong_step;
        };
        for (int y = 0; y < height_; ++y) {
            for (int x = 0; x < width_; ++x)
                if (is_painted(MarkColour::Unforeseen, x, y) && is_something(x, y)) return true;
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

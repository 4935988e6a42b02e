#include <unicode/uchar.h>

#include <cmath>
#include <map>
#include <utility>
#include <vector>

#include "base/images/connected_pixels.h"
#include "base/pixel_sums.h"
#include "page_pictures.h"

namespace morvel {

namespace {

// Differences that people see, of 255: from what lies around, from the paper, and at first sight.
constexpr int ink_step = 16, tint_step = 8, strong_step = 64;

// Sizes in points.
constexpr double ground_reach = 18;  // around a pixel, to tell ink from paper
constexpr double paint_size = 2;     // no stroke of a pen, but a part of a painted area
constexpr double largest_letter = 20;

// What stands nearer is read together, in heights of the letter.
constexpr double between_letters = 0.6;
constexpr double between_digits = 1, under_digits = 0.35;  // "100 000", "1,5"

// What was printed: a letter of the page's text, or a piece of any other ink. Scans have no text,
// and fonts can call their letters whatever they like.
struct Sign {
    PixelBox box;
    bool is_digit = false;
    bool is_in_words = false;  // or between them
    bool is_upright = false;   // in a line that runs up or down
    int height() const { return is_upright ? box.width() : box.height(); }
};

class Assessment {
  public:
    explicit Assessment(const PartOfPage& part)
        : part_(part),
          width_(static_cast<int>(part.before.width)),
          height_(static_cast<int>(part.before.height)),
          dark_(width_, height_, [&](int x, int y) { return darkness(part.before, x, y); }),
          paint_(width_, height_, [&](int x, int y) {
              const std::uint8_t* mark = &part.marks.pixels[index(x, y) * 3];
              return std::min({mark[0], mark[1], mark[2]}) < 200;
          }) {
        for (std::size_t colour = 0; colour < 2; ++colour) {
            news_.emplace_back(width_, height_, [&](int x, int y) {
                return part.marks.pixels[index(x, y) * 3 + colour] < 248;
            });
        }
    }

    Harm judge() const {
        // Programs find words there of which people see nothing.
        if (std::ranges::any_of(part_.fields, [&](const FilledPlace& field) {
                return field.got_words && !comes_into(field.box);
            }))
            return Harm::Changed;
        if (!comes_into({0, 0, width_, height_})) return Harm::None;
        const std::vector<Sign> signs = find_signs();
        const bool is_changed =
            std::ranges::any_of(
                part_.notes,
                [&](const PixelBox& note) { return comes_into(note, MarkColour::Unforeseen); }) ||
            std::ranges::any_of(signs,
                                [&](const Sign& sign) { return is_changed_sign(sign, signs); });
        return is_changed ? Harm::Changed : Harm::Added;
    }

    // However small a part of a letter it is.
    bool has_come_out(const orvan::Image& seen, std::span<const FilledPlace> fields) const {
        constexpr double smallest = 1;  // square point
        const Mask print = find_print();
        return std::ranges::any_of(fields, [&](const FilledPlace& field) {
            const auto is_new = [&](int x, int y) {
                return std::abs(darkness(part_.after, x, y) - darkness(part_.before, x, y)) >
                       ink_step;
            };
            const int found = count(field.box, [&](int x, int y) {
                return print[index(x, y)] != 0 &&
                       (field.has_unseen_ground || is_faded(seen, x, y)) &&
                       count({x - 1, y - 1, x + 1, y + 1}, is_new) == 0;
            });
            return found > smallest * part_.scale * part_.scale;
        });
    }

  private:
    bool is_changed_sign(const Sign& sign, std::span<const Sign> signs) const {
        return comes_into(around(sign, between_digits)) && !is_of_field(sign) &&
               (is_hidden(sign.box) || is_altered(sign) || is_struck_out(sign, signs));
    }

    // What fields showed is compared where it is told what they say now.
    bool is_of_field(const Sign& sign) const {
        return std::ranges::any_of(
                   part_.fields,
                   [&](const FilledPlace& field) { return field.box.holds_middle_of(sign.box); }) &&
               is_part_of_ink(sign.box, [&](int x, int y) { return is_faded(part_.below, x, y); });
    }

    // The pixels of the place that pass.
    template <typename Test>
    int count(const PixelBox& place, const Test& test) const {
        const auto [left, top, right, bottom] = cut(place);
        int found = 0;
        for (int y = top; y <= bottom; ++y) {
            for (int x = left; x <= right; ++x)
                found += test(x, y);
        }
        return found;
    }

    int pixels(double points) const { return static_cast<int>(std::lround(points * part_.scale)); }
    std::size_t index(int x, int y) const {
        return static_cast<std::size_t>(y) * static_cast<std::size_t>(width_) +
               static_cast<std::size_t>(x);
    }
    PixelBox cut(const PixelBox& box) const {
        return box.intersected({0, 0, width_ - 1, height_ - 1});
    }

    // As the eye weighs colours.
    int darkness(const orvan::Image& image, int x, int y) const {
        const std::uint8_t* pixel = &image.pixels[index(x, y) * 3];
        return 255 - (77 * pixel[0] + 150 * pixel[1] + 29 * pixel[2]) / 256;
    }

    using Mask = std::vector<std::uint8_t>;

    template <typename Test>
    Mask mask_of(const Test& test) const {
        Mask mask;
        mask.reserve(index(0, height_));
        for (int y = 0; y < height_; ++y) {
            for (int x = 0; x < width_; ++x)
                mask.push_back(test(x, y));
        }
        return mask;
    }
    // People put their signature on lines and into frames.
    Mask find_print() const {
        const Mask ink = mask_of([&](int x, int y) { return is_ink(x, y); });
        return mask_of(
            [&](int x, int y) { return ink[index(x, y)] != 0 && !lies_on_line(ink, x, y); });
    }

    // Dashes and dust are none.
    std::vector<Sign> find_signs() const {
        constexpr double thinnest = 2, part_of_drawing = 4;  // in points
        Mask print = find_print();
        std::vector<Sign> signs;
        const auto add = [&](const Sign& sign) {
            if (sign.height() >= pixels(thinnest)) signs.push_back(sign);
        };
        for (const PrintedLine& line : part_.lines) {
            const bool is_upright = line.front().quarter_turns % 2 != 0;
            const auto is_digit = [&](std::size_t at) {
                return at < line.size() && U'0' <= line[at].code && line[at].code <= U'9';
            };
            for (std::size_t i = 0; i < line.size(); ++i) {
                const PixelBox box = cut(line[i].box);
                if (box.width() <= 0 || box.height() <= 0) continue;
                const bool is_in_number = is_digit(i - 1) || is_digit(i) || is_digit(i + 1);
                const bool is_in_words = u_isalpha(static_cast<UChar32>(line[i].code)) != 0 ||
                                         (!is_in_number && line[i].code != PrintedLetter::unknown);
                const Sign sign{box, is_digit(i), is_in_words, is_upright};
                // However small it is: "-100", "1.000".
                is_digit(i + 1) ? signs.push_back(sign) : add(sign);
                for (int y = box.top; y <= box.bottom; ++y)
                    std::fill_n(&print[index(box.left, y)], box.width(), 0);
            }
        }
        const int size = pixels(part_of_drawing);
        for (const auto& piece : orvan::images::connected_pixels(std::move(print), width_)) {
            PixelBox all{piece[0].x, piece[0].y, piece[0].x, piece[0].y};
            std::map<std::pair<int, int>, PixelBox> parts;
            for (const auto& [x, y] : piece) {
                const PixelBox pixel{x, y, x, y};
                PixelBox& part = parts.try_emplace({x / size, y / size}, pixel).first->second;
                part = part.united(pixel);
                all = all.united(pixel);
            }
            if (std::min(all.width(), all.height()) <= pixels(largest_letter)) {
                add({all});
                continue;
            }
            for (const auto& [place, part] : parts)
                signs.push_back({part});
        }
        return signs;
    }

    // What stands out from its surroundings, where that is not just the edge of a tinted ground,
    // which is there to be written on. On dark ground letters are light.
    bool is_ink(int x, int y) const {
        const int ground = ground_at(x, y), step = darkness(part_.before, x, y) - ground;
        return (step > ink_step || (step < -ink_step && ground > 128)) &&
               (std::abs(step) > strong_step || is_thin(x, y));
    }

    int ground_at(int x, int y) const {
        const auto [total, count] = dark_.around(x, y, pixels(ground_reach));
        return static_cast<int>(total / count);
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

    // A level or upright one, or the side of a frame: far longer than thick, unlike what most
    // letters are made of.
    bool lies_on_line(const Mask& ink, int x, int y) const {
        constexpr int slimness = 8;
        constexpr double shortest = 6;  // in points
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

    // Its own place in the line, with so many heights on both sides.
    static PixelBox around(const Sign& sign, double heights) {
        const int beside = static_cast<int>(heights * sign.height());
        const int below = sign.is_digit ? static_cast<int>(under_digits * sign.height()) : 0;
        const auto [left, top, right, bottom] = sign.box;
        return sign.is_upright ? PixelBox{left, top - beside, right, bottom + beside}
                               : PixelBox{left - beside, top, right + beside, bottom + below};
    }

    // By somebody for whom there was no place. People write over words, which are told then, but
    // a digit could become another one. So could ink of which nobody knows what it says, unless it
    // is touched from outside by the frame or the ground of a signature: these are so much longer.
    bool is_altered(const Sign& sign) const {
        const PixelBox place = around(sign, sign.is_digit ? between_digits : between_letters);
        if (sign.is_in_words || !comes_into(place, MarkColour::Unforeseen)) return false;
        const int edge = sign.height() / 4, shortest = 3 * sign.height();
        const auto is_new = [&](int x, int y) {
            return comes_into({x, y, x, y}, MarkColour::Unforeseen);
        };
        const auto [left, top, right, bottom] = sign.box;
        if (sign.is_digit ||
            comes_into({left, top + edge, right, bottom - edge}, MarkColour::Unforeseen))
            return true;
        return count(place, [&](int x, int y) {
                   return is_new(x, y) && length_of_run(x, y, 1, 0, shortest, is_new) < shortest &&
                          length_of_run(x, y, 0, 1, shortest, is_new) < shortest;
               }) > 0;
    }

    // Pens that sign go up and down; one that goes along the line takes its words back. Comments
    // may do that.
    bool is_struck_out(const Sign& sign, std::span<const Sign> signs) const {
        const int edge = sign.height() / 4, shortest = 2 * sign.height();
        const auto [left, top, right, bottom] = sign.box;
        const auto is_in_line = [&](int x, int y) {
            return std::ranges::any_of(signs, [&](const Sign& other) {
                const auto& [from, above, to, below] = other.box;
                return PixelBox{from - edge, above - edge, to + edge, below + edge}.holds(x, y);
            });
        };
        const auto is_crossed = [&](int x, int y) {
            if (!is_in_line(x, y)) return false;
            const PixelBox middle = sign.is_upright ? PixelBox{left + edge, y, right - edge, y}
                                                    : PixelBox{x, top + edge, x, bottom - edge};
            return comes_into(middle, MarkColour::Unforeseen) ||
                   (comes_into(middle) &&
                    std::ranges::any_of(part_.fields, [&](const FilledPlace& field) {
                        return field.box.holds_middle_of(middle);
                    }));
        };
        const int x = (left + right) / 2, y = (top + bottom) / 2;
        return is_crossed(x, y) && length_of_run(x, y, !sign.is_upright, sign.is_upright, shortest,
                                                 is_crossed) >= shortest;
    }

    bool comes_into(const PixelBox& box, MarkColour colour) const {
        return news_[static_cast<std::size_t>(colour)]
                   .within(box.left, box.top, box.right, box.bottom)
                   .total > 0;
    }
    bool comes_into(const PixelBox& box) const {
        return std::ranges::any_of(news_, [&](const orvan::PixelSums& news) {
            return news.within(box.left, box.top, box.right, box.bottom).total > 0;
        });
    }

    // It is gone, or lies under paint, not just under some strokes of a pen.
    bool is_hidden(const PixelBox& sign) const {
        return is_part_of_ink(sign, [&](int x, int y) {
            const auto [total, count] = paint_.around(x, y, pixels(paint_size / 2));
            return total == count || is_faded(part_.after, x, y);
        });
    }

    // The ink that was here stands out less than half as much in that picture.
    bool is_faded(const orvan::Image& image, int x, int y) const {
        const int ground = ground_at(x, y);
        return 2 * std::abs(darkness(image, x, y) - ground) <
               std::abs(darkness(part_.before, x, y) - ground);
    }

    // More than a quarter of the strokes.
    template <typename Test>
    bool is_part_of_ink(const PixelBox& sign, const Test& test) const {
        const int print = count(sign, [&](int x, int y) { return is_ink(x, y); });
        return 4 * count(sign, [&](int x, int y) { return is_ink(x, y) && test(x, y); }) > print;
    }

    const PartOfPage& part_;
    int width_, height_;
    orvan::PixelSums dark_, paint_;
    std::vector<orvan::PixelSums> news_;  // of each colour of marks, with faint ones
};

}  // namespace

Harm harm_done(const PartOfPage& part) {
    return Assessment(part).judge();
}

bool has_come_out(const PartOfPage& below, const orvan::Image& seen,
                  std::span<const FilledPlace> fields) {
    return Assessment(below).has_come_out(seen, fields);
}

}  // namespace morvel

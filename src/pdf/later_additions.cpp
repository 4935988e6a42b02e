#include "later_additions.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <limits>
#include <map>
#include <optional>
#include <utility>

#include "letter_shapes.h"
#include "page_objects.h"

namespace orvan::pdf {

namespace {

using morvel::LaterAddition;
using morvel::PixelBox;
using morvel::PrintedLetter;
using morvel::PrintedLine;
using morvel::unread;

// Differences of which people are sure, and that nobody overlooks, of 255.
constexpr int faint_step = 24, strong_step = 64;

// Programs round the size of a page when they sign it.
int value_at(const Image& picture, int x, int y, std::size_t colour) {
    if (x < 0 || y < 0 || std::cmp_greater_equal(x, picture.width) ||
        std::cmp_greater_equal(y, picture.height))
        return 255;
    const auto pixel = static_cast<std::size_t>(y) * picture.width + static_cast<std::size_t>(x);
    return picture.pixels[pixel * 3 + colour];
}

// Where a picture differs from all of these. Null stands for paper, which lies around them, too.
class Differences {
  public:
    Differences(const Image& picture, std::vector<const Image*> others, int least = invisible_step)
        : picture_(picture), others_(std::move(others)), least_(least) {}

    bool are_in(const PixelBox& place) const { return extent_in(place, true).has_value(); }
    bool are_at(int x, int y) const { return are_in({x, y, x, y}); }

    // Around all of them there.
    std::optional<PixelBox> extent_in(const PixelBox& place, bool only_first = false) const {
        std::optional<PixelBox> extent;
        const PixelBox seen = place.intersected(
            {0, 0, static_cast<int>(picture_.width) - 1, static_cast<int>(picture_.height) - 1});
        for (int y = seen.top; y <= seen.bottom; ++y) {
            for (int x = seen.left; x <= seen.right; ++x) {
                if (!is_at(x, y)) continue;
                extent = extent ? extent->united({x, y, x, y}) : PixelBox{x, y, x, y};
                if (only_first) return extent;
            }
        }
        return extent;
    }

  private:
    bool is_at(int x, int y) const {
        return std::ranges::all_of(others_, [&](const Image* other) {
            for (std::size_t colour = 0; colour < 3; ++colour) {
                const int its = other ? value_at(*other, x, y, colour) : 255;
                if (std::abs(value_at(picture_, x, y, colour) - its) > least_) return true;
            }
            return false;
        });
    }

    const Image& picture_;
    std::vector<const Image*> others_;
    int least_;
};

// Points and lines are made to write on.
bool is_in_word(const PrintedLetter& letter) {
    return u_isalnum(static_cast<UChar32>(letter.code)) != 0;
}

PixelBox widened(const PixelBox& box, int pixels) {
    return {box.left - pixels, box.top - pixels, box.right + pixels, box.bottom + pixels};
}

// Without a quarter on each side.
PixelBox middle_of(const PixelBox& box) {
    const int x = box.width() / 4, y = box.height() / 4;
    return {box.left + x, box.top + y, box.right - x, box.bottom - y};
}

PixelBox extent_of(const PrintedLine& line) {
    PixelBox extent = line.front().box;
    for (const PrintedLetter& letter : line)
        extent = extent.united(letter.box);
    return extent;
}

PixelBox transposed(const PixelBox& box) {
    return {box.top, box.left, box.bottom, box.right};
}

// Without the sides along which a line runs.
template <typename Ink>
PixelBox within_frame(const PixelBox& box, int edge, const Ink& is_in) {
    const auto is_line = [&](const PixelBox& side) {
        const int right = side.width() / 4, down = side.height() / 4;
        const bool is_level = side.width() > side.height();
        return std::ranges::all_of(std::array{1, 2, 3}, [&](int part) {
            const int x = side.left + part * right, y = side.top + part * down;
            return is_in(is_level ? PixelBox{x, side.top, x, side.bottom}
                                  : PixelBox{side.left, y, side.right, y});
        });
    };
    const auto [left, top, right, bottom] = box;
    return {is_line({left, top, left + edge, bottom}) ? left + edge : left,
            is_line({left, top, right, top + edge}) ? top + edge : top,
            is_line({right - edge, top, right, bottom}) ? right - edge : right,
            is_line({left, bottom - edge, right, bottom}) ? bottom - edge : bottom};
}

// What is seen in a place is the truth, and letters only explain it.
class Explanation {
  public:
    Explanation(const Image& picture, const PixelBox& place, std::span<const PrintedLine> letters)
        : picture_(picture),
          place_(place.intersected(
              {0, 0, static_cast<int>(picture.width) - 1, static_cast<int>(picture.height) - 1})),
          letter_count_(size()),
          is_explained_(size()) {
        for (const PrintedLine& line : letters) {
            for (const PrintedLetter& letter : line) {
                for (const std::size_t pixel : pixels_of(middle_of(letter.box)))
                    letter_count_[pixel] = letter_count_[pixel] == 0 ? 1 : 2;
            }
        }
    }

    // What people can read. Two letters in one place look like a third.
    std::string read(const PrintedLine& line) {
        const auto shares_its_place = [&](const PrintedLetter& letter) {
            return std::ranges::any_of(pixels_of(middle_of(letter.box)),
                                       [&](std::size_t pixel) { return letter_count_[pixel] > 1; });
        };
        std::string text;
        for (const SeenWord& word : seen_words(line, picture_)) {
            if (word.text == unread || std::ranges::any_of(word.letters, shares_its_place))
                continue;
            for (const PrintedLetter& letter : word.letters) {
                for (const std::size_t pixel : pixels_of(widened(letter.box, 2)))
                    is_explained_[pixel] = true;
            }
            text += (text.empty() ? "" : " ") + word.text;
        }
        is_read_ |= !text.empty();
        return text;
    }

    // Whether people see more. Words may bring a light ground and a thin frame along, and what was
    // taken away leaves the former ground.
    bool leaves_something(const Image& before, int frame) const {
        constexpr int palest_ink = 128, around = 20, smoothed_edge = 2;
        const Colour ground = ground_in(picture_, place_);
        const auto count = [&](const PixelBox& part, const auto& test) {
            int found = 0;
            for (int y = part.top; y <= part.bottom; ++y) {
                for (int x = part.left; x <= part.right; ++x)
                    found += test(colour_at(picture_, x, y), colour_at(before, x, y), index(x, y));
            }
            return found;
        };
        const int changed = count(place_, [](const Colour& seen, const Colour& was, std::size_t) {
            return !is_between(seen, was, was);
        });
        const bool has_new_ground = 2 * changed >= place_.width() * place_.height();
        if (has_new_ground && !is_read_) {
            const Colour paper = ground_in(before, widened(place_, around));
            return !is_between(ground, paper, paper);
        }
        const auto has_more = [&](const PixelBox& part) {
            return count(part, [&](const Colour& seen, const Colour& was, std::size_t pixel) {
                       return !is_explained_[pixel] &&
                              !is_between(seen, has_new_ground ? ground : was, ground);
                   }) > 0;
        };
        PixelBox inside = has_new_ground ? widened(place_, -smoothed_edge) : place_;
        const PixelBox framed = within_frame(place_, frame, has_more);
        if (is_read_ && framed == widened(place_, -frame)) inside = framed;
        return has_more(inside) || (has_new_ground && std::ranges::min(ground) < palest_ink);
    }

  private:
    using Colour = std::array<int, 3>;

    static Colour colour_at(const Image& picture, int x, int y) {
        return {value_at(picture, x, y, 0), value_at(picture, x, y, 1), value_at(picture, x, y, 2)};
    }

    static bool is_between(const Colour& colour, const Colour& one, const Colour& other) {
        for (std::size_t i = 0; i < colour.size(); ++i) {
            const auto [low, high] = std::minmax(one[i], other[i]);
            if (colour[i] < low - faint_step || colour[i] > high + faint_step) return false;
        }
        return true;
    }

    // That of most pixels.
    static Colour ground_in(const Image& picture, const PixelBox& place) {
        constexpr int step = 8;  // of 255
        std::map<Colour, int> counts;
        for (int y = place.top; y <= place.bottom; ++y) {
            for (int x = place.left; x <= place.right; ++x) {
                Colour colour = colour_at(picture, x, y);
                for (int& part : colour)
                    part -= part % step;
                ++counts[colour];
            }
        }
        const auto most =
            std::ranges::max_element(counts, {}, [](const auto& entry) { return entry.second; });
        return most == counts.end() ? Colour{255, 255, 255} : most->first;
    }

    std::size_t size() const {
        return static_cast<std::size_t>(std::max(place_.width(), 0)) *
               static_cast<std::size_t>(std::max(place_.height(), 0));
    }
    std::size_t index(int x, int y) const {
        return static_cast<std::size_t>(y - place_.top) * static_cast<std::size_t>(place_.width()) +
               static_cast<std::size_t>(x - place_.left);
    }
    std::vector<std::size_t> pixels_of(const PixelBox& box) const {
        const PixelBox part = box.intersected(place_);
        std::vector<std::size_t> pixels;
        for (int y = part.top; y <= part.bottom; ++y) {
            for (int x = part.left; x <= part.right; ++x)
                pixels.push_back(index(x, y));
        }
        return pixels;
    }

    const Image& picture_;
    PixelBox place_;
    std::vector<std::uint8_t> letter_count_;  // of letters whose middles lie there
    std::vector<bool> is_explained_;
    bool is_read_ = false;
};

}  // namespace

LaterWords::LaterWords(PdfiumDocument& before, PdfiumDocument& after, std::size_t page)
    : page_(page),
      frame_(displayed_frame(before.load_page(page))),
      scale_(reading_scale(frame_)),
      before_(before, page, scale_),
      after_(draw(after, page, scale_)),
      filled_in_(after) {
    for (const PrintedLine& letters : before_.lines) {
        std::string text = read_as_seen(letters, before_.picture);
        // Arrows and dots say nothing.
        if (!text.empty() && text != unread && std::ranges::any_of(letters, is_in_word))
            lines_.push_back({letters, std::move(text)});
    }
}

std::vector<LaterAddition> LaterWords::tell(const MarkedPage& marked) {
    PdfiumDocument document = PdfiumDocument::load(marked.file);
    const SeenPage looks(document, MarkedPage::looks, scale_),
        former(document, MarkedPage::former_looks, scale_);
    const Image all_marks = draw(document, MarkedPage::marks, scale_);
    const Differences marks(all_marks, {nullptr}), changes(after_, {&before_.picture}),
        places(before_.drawings, {nullptr});
    const int thin_frame = static_cast<int>(std::lround(1.5 * scale_));
    std::vector<LaterAddition> additions;
    for (const LaterPlace& place : marked.places) {
        const PixelBox box = place_of(place.rect, frame_, scale_);
        const bool is_changed = changes.are_in(box), is_marked = marks.are_in(box);
        if (!is_changed && !is_marked && place.addition.kind != LaterAddition::Kind::Comment)
            continue;
        LaterAddition addition = place.addition;
        addition.page = page_;
        std::vector<PrintedLine> written = lines_within(looks.lines, box);
        addition.alters_print = alters_print(place, box, !written.empty(), former);
        // Other viewers may put it elsewhere in its place.
        const auto lies_under_it = [&](const PrintedLetter& letter) {
            const PixelBox within = letter.box.intersected(box);
            return is_in_word(letter) &&
                   (is_changed || is_marked ? changes.are_in(within) || marks.are_in(within)
                                            : box.holds_middle_of(letter.box));
        };
        for (const Line& line : lines_) {
            if (std::ranges::any_of(line.letters, lies_under_it))
                addition.lines.push_back(line.text);
        }
        addition.is_on_lines = !addition.lines.empty();
        if (!addition.is_on_lines) {
            const auto extent = (is_changed ? changes : marks).extent_in(box);
            addition.lines = lines_beside(extent.value_or(box), addition.is_on_lines);
            addition.has_place = places.are_in(box);
        }
        if (!addition.words.empty()) {  // each viewer writes them in its own way
            additions.push_back(std::move(addition));
            continue;
        }
        const std::size_t count = additions.size();
        Explanation explanation(after_, box, written);
        for (const PrintedLine& line : written) {
            const std::string words = explanation.read(line);
            if (words.empty()) continue;
            const Line* begun = line_that_goes_on_in(extent_of(line));
            if (!begun || std::ranges::find(addition.lines, begun->text) != addition.lines.end()) {
                addition.words += (addition.words.empty() ? "" : " ") + words;
                continue;
            }
            LaterAddition& apart = additions.emplace_back(addition);
            apart.words = words;
            apart.lines = {begun->text};
            apart.is_on_lines = false;
        }
        const int frame = addition.is_on_lines ? 0 : thin_frame;
        addition.draws = is_changed ? explanation.leaves_something(before_.picture, frame)
                                    : addition.words.empty();
        if (addition.draws || !addition.words.empty() || additions.size() == count)
            additions.push_back(std::move(addition));
    }
    return additions;
}

// Pens cross names and markers lie on words, but nobody may take print away, put a value on it or
// write into a number. What a field showed may go where it only asked for an answer.
bool LaterWords::alters_print(const LaterPlace& place, const PixelBox& box, bool has_letters,
                              const SeenPage& former) {
    const bool is_value = place.addition.kind == LaterAddition::Kind::Field;
    const bool writes =
        is_value || (place.addition.kind == LaterAddition::Kind::Comment && has_letters);
    const Differences changes(after_, {&before_.picture}, strong_step),
        letter_ink(before_.picture, {&before_.drawings}, strong_step),
        own_ink(former.picture, {nullptr}, strong_step);
    // How much of the ink differs now, of 1.
    const auto changed_part = [&](const PixelBox& within, const Differences& ink) {
        int all = 0, changed = 0;
        for (int y = within.top; y <= within.bottom; ++y) {
            for (int x = within.left; x <= within.right; ++x) {
                if (!ink.are_at(x, y)) continue;
                ++all, changed += changes.are_at(x, y);
            }
        }
        return std::pair(changed, all);
    };
    const std::vector<PrintedLine> prompt =
        place.filled.is_silent ? lines_within(former.lines, box) : std::vector<PrintedLine>();
    const auto is_of_field = [&](const PixelBox& letter) {
        return std::ranges::any_of(prompt, [&](const PrintedLine& line) {
            return std::ranges::any_of(line, [&](const PrintedLetter& own) {
                return widened(own.box, 1).holds_middle_of(letter);
            });
        });
    };
    const auto is_digit = [](const PrintedLetter& letter) {
        return U'0' <= letter.code && letter.code <= U'9';
    };
    for (const PrintedLine& line : before_.lines) {
        for (std::size_t i = 0; i < line.size() && !place.is_list; ++i) {
            const PrintedLetter& letter = line[i];
            if (!is_in_word(letter) || letter.box.intersected(box).width() <= 0 ||
                is_of_field(letter.box))
                continue;
            const auto [changed, all] = changed_part(letter.box.intersected(box), letter_ink);
            if (2 * changed > all) return true;
            PixelBox inside = middle_of(letter.box);
            const bool goes_on = is_digit(letter) && i + 1 < line.size() && is_digit(line[i + 1]) &&
                                 !line[i + 1].begins_word && letter.quarter_turns == 0;
            if (goes_on) inside.right = line[i + 1].box.left, inside.bottom = letter.box.bottom;
            if ((is_value || (writes && is_digit(letter))) &&
                changes.are_in(inside.intersected(box)))
                return true;
        }
    }
    if (!place.former || place.filled.is_silent) return false;
    const PixelBox inside =
        within_frame(box, static_cast<int>(std::lround(3 * scale_)),
                     [&](const PixelBox& part) { return own_ink.are_in(part); });
    if (!place.is_list) return changed_part(inside, own_ink).first > 2;
    // Viewers show what was chosen in a bar, with light letters.
    const Differences own_drawings(former.drawings, {nullptr}, strong_step);
    const auto words = [&](std::span<const PrintedLine> lines, const Image& picture) {
        std::string text;
        for (const PrintedLine& line : lines_within(lines, box))
            text += read_as_seen(line, picture) + " ";
        return text;
    };
    return changed_part(inside, own_drawings).first > 2 ||
           words(before_.lines, before_.picture) != words(lines_after(), after_);
}

const std::vector<PrintedLine>& LaterWords::lines_after() {
    if (!lines_after_) {
        print_fields(filled_in_, page_);
        lines_after_ = read_lines(filled_in_, page_, after_.width, after_.height);
    }
    return *lines_after_;
}

const LaterWords::Line* LaterWords::line_that_goes_on_in(const PixelBox& words) const {
    const int height = (words.top + words.bottom) / 2;
    int nearest = 2 * words.height();
    const Line* found = nullptr;
    for (const Line& line : lines_) {
        for (const PrintedLetter& letter : line.letters) {
            const auto [left, top, right, bottom] = letter.box;
            const int gap = std::max(words.left - right, left - words.right);
            const bool is_level = letter.quarter_turns % 2 == 0;
            if (is_level && top <= height && height <= bottom && gap < nearest)
                nearest = gap, found = &line;
        }
    }
    return found;
}

std::vector<std::string> LaterWords::lines_beside(const PixelBox& place, bool& is_within) const {
    struct Nearest {
        int gap = std::numeric_limits<int>::max();
        const Line* line = nullptr;
        void consider(int distance, const Line& other) {
            if (distance < gap) gap = distance, line = &other;
        }
    } before, behind, above, below;
    for (const Line& line : lines_) {
        const bool is_turned = line.letters.front().quarter_turns % 2 != 0;
        const PixelBox own = is_turned ? transposed(place) : place;
        for (const PrintedLetter& letter : line.letters) {
            const PixelBox box = is_turned ? transposed(letter.box) : letter.box;
            if (box.top > own.bottom) {
                below.consider(box.top - own.bottom, line);
            } else if (box.bottom < own.top) {
                above.consider(own.top - box.bottom, line);
            } else if (box.left + box.right < own.left + own.right) {
                before.consider(std::max(own.left - box.right, 0), line);
            } else {
                behind.consider(std::max(box.left - own.right, 0), line);
            }
        }
    }
    is_within = before.line && before.line == behind.line;
    std::vector<std::string> lines;
    const auto add = [&](const Nearest& nearest) {
        if (nearest.line && (lines.empty() || lines.back() != nearest.line->text))
            lines.push_back(nearest.line->text);
    };
    add(before), add(behind);
    if (lines.empty()) add(above);
    if (lines.empty()) add(below);
    return lines;
}

}  // namespace orvan::pdf

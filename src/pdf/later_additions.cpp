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

using Colour = std::array<int, 3>;
constexpr Colour white{255, 255, 255};

// Programs round the size of a page when they sign it: paper lies around it.
Colour colour_at(const Image& picture, const Pixel& pixel) {
    if (!area_of(picture).holds(pixel.x, pixel.y)) return white;
    const std::uint8_t* colours = colours_at(picture, pixel);
    return {colours[0], colours[1], colours[2]};
}

bool is_between(const Colour& colour, const Colour& one, const Colour& other,
                int step = faint_step) {
    for (std::size_t i = 0; i < colour.size(); ++i) {
        const auto [low, high] = std::minmax(one[i], other[i]);
        if (colour[i] < low - step || colour[i] > high + step) return false;
    }
    return true;
}

// Where a picture shows something else than another one, or than paper.
struct Differences {
    const Image& picture;
    const Image* other = nullptr;
    int least = invisible_step;

    bool are_at(const Pixel& pixel) const {
        const Colour its = other ? colour_at(*other, pixel) : white;
        return !is_between(colour_at(picture, pixel), its, its, least);
    }
    bool are_in(const PixelBox& place) const {
        return std::ranges::any_of(pixels_in(place.intersected(area_of(picture))),
                                   [&](const Pixel& pixel) { return are_at(pixel); });
    }
    // Around all of them there.
    std::optional<PixelBox> extent_in(const PixelBox& place) const {
        std::optional<PixelBox> extent;
        for (const Pixel& pixel : pixels_in(place.intersected(area_of(picture)))) {
            const PixelBox own{pixel.x, pixel.y, pixel.x, pixel.y};
            if (are_at(pixel)) extent = extent ? extent->united(own) : own;
        }
        return extent;
    }
};

// Points and lines are made to write on.
bool is_in_word(const PrintedLetter& letter) {
    return u_isalnum(static_cast<UChar32>(letter.code)) != 0;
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

// That of most pixels.
Colour ground_in(const Image& picture, const PixelBox& place) {
    constexpr int step = 8;  // of 255
    std::map<Colour, int> counts;
    for (const Pixel& pixel : pixels_in(place)) {
        Colour colour = colour_at(picture, pixel);
        for (int& part : colour)
            part -= part % step;
        ++counts[colour];
    }
    const auto most =
        std::ranges::max_element(counts, {}, [](const auto& entry) { return entry.second; });
    return most == counts.end() ? white : most->first;
}

// What is seen in a place is the truth, and letters only explain it.
class Explanation {
  public:
    Explanation(const Image& picture, const PixelBox& place, std::span<const PrintedLine> letters)
        : picture_(picture),
          place_(place.intersected(area_of(picture))),
          letter_count_(pixels_in(place_).size()),
          is_explained_(letter_count_.size()) {
        for (const PrintedLine& line : letters) {
            for (const PrintedLetter& letter : line) {
                for (const Pixel& pixel : pixels_in(middle_of(letter.box).intersected(place_)))
                    ++letter_count_[index(pixel)];
            }
        }
    }

    // What people can read. Two letters in one place look like a third.
    std::string read(const PrintedLine& line) {
        const auto shares_its_place = [&](const PrintedLetter& letter) {
            return std::ranges::any_of(
                pixels_in(middle_of(letter.box).intersected(place_)),
                [&](const Pixel& pixel) { return letter_count_[index(pixel)] > 1; });
        };
        std::string text;
        for (const SeenWord& word : seen_words(line, picture_)) {
            if (word.text == unread || std::ranges::any_of(word.letters, shares_its_place))
                continue;
            for (const PrintedLetter& letter : word.letters) {
                for (const Pixel& pixel : pixels_in(widened(letter.box, 2).intersected(place_)))
                    is_explained_[index(pixel)] = true;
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
        const Differences changes{picture_, &before, faint_step};
        const auto changed = std::ranges::count_if(
            pixels_in(place_), [&](const Pixel& pixel) { return changes.are_at(pixel); });
        const bool has_new_ground = 2 * changed >= place_.width() * place_.height();
        if (has_new_ground && !is_read_) {
            const Colour paper = ground_in(before, widened(place_, around));
            return !is_between(ground, paper, paper);
        }
        const auto has_more = [&](const PixelBox& part) {
            return std::ranges::any_of(pixels_in(part), [&](const Pixel& pixel) {
                return !is_explained_[index(pixel)] &&
                       !is_between(colour_at(picture_, pixel),
                                   has_new_ground ? ground : colour_at(before, pixel), ground);
            });
        };
        PixelBox inside = has_new_ground ? widened(place_, -smoothed_edge) : place_;
        const PixelBox framed = within_frame(place_, frame, has_more);
        if (is_read_ && framed == widened(place_, -frame)) inside = framed;
        return has_more(inside) || (has_new_ground && std::ranges::min(ground) < palest_ink);
    }

  private:
    std::size_t index(const Pixel& pixel) const {
        return static_cast<std::size_t>((pixel.y - place_.top) * place_.width() + pixel.x -
                                        place_.left);
    }

    const Image& picture_;
    PixelBox place_;
    std::vector<int> letter_count_;  // of letters whose middles lie there
    std::vector<bool> is_explained_;
    bool is_read_ = false;
};

}  // namespace

LaterWords::LaterWords(PdfiumDocument& before, PdfiumDocument& after, std::size_t page)
    : page_(page),
      frame_(displayed_frame(before.load_page(page))),
      scale_(reading_scale(frame_)),
      before_(before, page, scale_),
      after_(after, page, scale_) {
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
    const Differences marks{all_marks}, changes{after_.picture, &before_.picture},
        places{before_.drawings};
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
        Explanation explanation(after_.picture, box, written);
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
                              const SeenPage& former) const {
    const bool is_value = place.addition.kind == LaterAddition::Kind::Field;
    const bool writes =
        is_value || (place.addition.kind == LaterAddition::Kind::Comment && has_letters);
    const Differences changes{after_.picture, &before_.picture, strong_step},
        letter_ink{before_.picture, &before_.drawings, strong_step},
        own_ink{former.picture, nullptr, strong_step};
    // How much of the ink differs now, and how much there is.
    const auto changed_part = [&](const PixelBox& within, const Differences& ink) {
        int all = 0, changed = 0;
        for (const Pixel& pixel : pixels_in(within)) {
            if (ink.are_at(pixel)) ++all, changed += changes.are_at(pixel);
        }
        return std::pair(changed, all);
    };
    const std::vector<PrintedLine> prompt =
        place.filled.is_silent ? lines_within(former.lines, box) : std::vector<PrintedLine>();
    const auto is_of_field = [&](const PixelBox& letter) {
        return std::ranges::any_of(prompt | std::views::join, [&](const PrintedLetter& own) {
            return widened(own.box, 1).holds_middle_of(letter);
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
    return changed_part(inside, {former.drawings, nullptr, strong_step}).first > 2 ||
           before_.words_in(box) != after_.words_in(box);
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

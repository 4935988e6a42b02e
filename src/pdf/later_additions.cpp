#include "later_additions.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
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
            for (int colour = 0; colour < 3; ++colour) {
                const int its = other ? value_at(*other, x, y, colour) : 255;
                if (std::abs(value_at(picture_, x, y, colour) - its) > least_) return true;
            }
            return false;
        });
    }

    // Programs round the size of a page when they sign it.
    static int value_at(const Image& picture, int x, int y, int colour) {
        if (std::cmp_greater_equal(x, picture.width) || std::cmp_greater_equal(y, picture.height))
            return 255;
        const auto pixel =
            static_cast<std::size_t>(y) * picture.width + static_cast<std::size_t>(x);
        return picture.pixels[pixel * 3 + static_cast<std::size_t>(colour)];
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

PixelBox transposed(const PixelBox& box) {
    return {box.top, box.left, box.bottom, box.right};
}

}  // namespace

LaterWords::LaterWords(PdfiumDocument& before, PdfiumDocument& after, std::size_t page)
    : page_(page),
      frame_(displayed_frame(before.load_page(page))),
      scale_(reading_scale(frame_)),
      before_(before, page, scale_) {
    after_ = draw(after, page, scale_);
    for (const PrintedLine& letters : before_.lines) {
        std::string text = read_as_seen(letters, before_.picture);
        if (!text.empty() && text != unread) lines_.push_back({letters, std::move(text)});
    }
}

std::vector<LaterAddition> LaterWords::tell(const MarkedPage& marked) const {
    PdfiumDocument document = PdfiumDocument::load(marked.file);
    const SeenPage looks(document, MarkedPage::looks, scale_),
        former(document, MarkedPage::former_looks, scale_);
    const Image all_marks = draw(document, MarkedPage::marks, scale_);
    Image unexplained = after_;
    const Differences marks(all_marks, {nullptr}), changes(after_, {&before_.picture}),
        drawn(looks.picture, {nullptr}), more(unexplained, {&before_.picture}, faint_step),
        places(before_.drawings, {nullptr});
    std::vector<LaterAddition> additions;
    for (const LaterPlace& place : marked.places) {
        const PixelBox box = place_of(place.rect, frame_, scale_);
        const bool is_changed = changes.are_in(box), is_marked = marks.are_in(box);
        if (!is_changed && !is_marked && place.addition.kind != LaterAddition::Kind::Comment)
            continue;
        LaterAddition& addition = additions.emplace_back(place.addition);
        addition.page = page_;
        const auto explain = [&](std::span<const PrintedLetter> letters) {
            for (const PrintedLetter& letter : letters)
                copy_place(before_.picture, widened(letter.box, 2), unexplained);
        };
        const std::vector<PrintedLine> written = looks.lines_in(box);
        for (const PrintedLine& line : written) {
            const std::string words = read_as_seen(line, after_);
            if (words.find(unread) == std::string::npos) explain(line);
            if (!words.empty()) addition.words += (addition.words.empty() ? "" : " ") + words;
        }
        if (place.filled.is_silent) {
            for (const PrintedLine& line : former.lines_in(box))
                explain(line);
        }
        const bool only_takes = addition.words.empty() && is_changed && !drawn.are_in(box);
        if ((more.are_in(box) || (addition.words.empty() && !only_takes)) && !only_takes &&
            !addition.words.ends_with(unread))
            addition.words += unread;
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
        if (addition.is_on_lines) continue;
        addition.lines = lines_beside((is_changed ? changes : marks).extent_in(box).value_or(box),
                                      addition.is_on_lines);
        addition.has_place = places.are_in(box);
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
        place.filled.is_silent ? former.lines_in(box) : std::vector<PrintedLine>();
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
            const int edge_x = letter.box.width() / 4, edge_y = letter.box.height() / 4;
            PixelBox inside{letter.box.left + edge_x, letter.box.top + edge_y,
                            letter.box.right - edge_x, letter.box.bottom - edge_y};
            const bool goes_on = is_digit(letter) && i + 1 < line.size() && is_digit(line[i + 1]) &&
                                 !line[i + 1].begins_word && letter.quarter_turns == 0;
            if (goes_on) inside.right = line[i + 1].box.left, inside.bottom = letter.box.bottom;
            if ((is_value || (writes && is_digit(letter))) &&
                changes.are_in(inside.intersected(box)))
                return true;
        }
    }
    if (!place.former || place.is_list || place.filled.is_silent) return false;
    // Without its frame, or what there is of it.
    const int edge = static_cast<int>(std::lround(3 * scale_));
    PixelBox inside = box;
    const auto is_line = [&](const PixelBox& side) {
        const int right = side.width() / 4, down = side.height() / 4;
        const bool is_level = side.width() > side.height();
        return std::ranges::all_of(std::array{1, 2, 3}, [&](int part) {
            const int x = side.left + part * right, y = side.top + part * down;
            return own_ink.are_in(is_level ? PixelBox{x, side.top, x, side.bottom}
                                           : PixelBox{side.left, y, side.right, y});
        });
    };
    const auto [left, top, right, bottom] = box;
    if (is_line({left, top, left + edge, bottom})) inside.left += edge;
    if (is_line({right - edge, top, right, bottom})) inside.right -= edge;
    if (is_line({left, top, right, top + edge})) inside.top += edge;
    if (is_line({left, bottom - edge, right, bottom})) inside.bottom -= edge;
    return changed_part(inside, own_ink).first > 2;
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

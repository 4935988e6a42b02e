/*
 * Tells which later additions to a signed page can be seen, and whether they meddle with what was
 * there. The page is drawn before and after at one scale, so that places become pixel boxes that
 * fit both pictures. Each place is first searched for any visible difference; then strong
 * differences are held against the letters of the earlier page, and at last against what the place
 * itself showed formerly.
 */
#include "later_additions.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

#include "page_objects.h"

namespace orvan::pdf {

namespace {

using morvel::LaterAddition;
using morvel::PixelBox;
using morvel::PrintedLetter;
using morvel::PrintedLine;

// A difference that nobody overlooks, of 255.
constexpr int strong_step = 64;

using Colour = std::array<int, 3>;
constexpr Colour white{255, 255, 255};

// Programs round the size of a page when they sign it: paper lies around it.
Colour colour_at(const Image& picture, const Pixel& pixel) {
    if (!area_of(picture).holds(pixel.x, pixel.y)) return white;
    const std::uint8_t* colours = colours_at(picture, pixel);
    return {colours[0], colours[1], colours[2]};
}

// Where a picture shows something else than another one, or than paper.
struct Differences {
    const Image& picture;
    // Without another picture, all that is not white counts as a difference.
    const Image* other = nullptr;
    // A step of just this size still passes for the same; one colour beyond it is enough to
    // differ.
    int least = invisible_step;

    bool are_at(const Pixel& pixel) const {
        return !std::ranges::equal(colour_at(picture, pixel),
                                   other ? colour_at(*other, pixel) : white,
                                   [&](int a, int b) { return std::abs(a - b) <= least; });
    }
    bool are_in(const PixelBox& place) const {
        return std::ranges::any_of(pixels_in(place.intersected(area_of(picture))),
                                   [&](const Pixel& pixel) { return are_at(pixel); });
    }
};

// Points and lines are made to write on.
bool is_in_word(const PrintedLetter& letter) {
    return u_isalnum(static_cast<UChar32>(letter.code)) != 0;
}

// Without a quarter on each side.
PixelBox middle_of(const PixelBox& box) {
    // Whole pixels: 10 to 30 becomes 15 to 25, while a box less than four pixels wide keeps its
    // width.
    const int x = box.width() / 4, y = box.height() / 4;
    return {box.left + x, box.top + y, box.right - x, box.bottom - y};
}

// Without the sides along which a line runs.
template <typename Ink>
PixelBox within_frame(const PixelBox& box, int edge, const Ink& is_in) {
    // Ink must cross the side at a quarter, a half and three quarters of its length, so that a
    // letter touching the edge in one spot is no line. A side 200 pixels long is probed at 50, 100
    // and 150.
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
    // Each side is tried on the full box, so taking one off does not shift the probes of the next.
    return {is_line({left, top, left + edge, bottom}) ? left + edge : left,
            is_line({left, top, right, top + edge}) ? top + edge : top,
            is_line({right - edge, top, right, bottom}) ? right - edge : right,
            is_line({left, bottom - edge, right, bottom}) ? bottom - edge : bottom};
}

}  // namespace

// Members are set up in the order of the class: the scale needs the frame, and both pictures need
// the scale.
LaterWords::LaterWords(PdfiumDocument& before, PdfiumDocument& after, std::size_t page)
    : page_(page),
      frame_(displayed_frame(before.load_page(page))),
      scale_(reading_scale(frame_)),
      before_(before, page, scale_),
      after_(after, page, scale_) {}

bool LaterWords::is_prompted(const LaterPlace& place) const {
    constexpr double apart = 12;  // points
    if (!place.former || place.addition.kind != LaterAddition::Kind::Signature) return false;
    const PixelBox box = place_of(place.rect, frame_, scale_);
    const int beside = static_cast<int>(apart * scale_);
    // At two pixels for a point, the row reaches 24 pixels further on both sides. If it holds the
    // same words as the box, no other word stands close beside it.
    const PixelBox row{box.left - beside, box.top, box.right + beside, box.bottom};
    return only_asks_to_sign(before_, box) && before_.words_in(row) == before_.words_in(box);
}

std::vector<LaterAddition> LaterWords::tell(const MarkedPage& marked) {
    PdfiumDocument document = PdfiumDocument::load(marked.file);
    const SeenPage looks(document, MarkedPage::looks, scale_),
        former(document, MarkedPage::former_looks, scale_);
    const Image all_marks = draw(document, MarkedPage::marks, scale_);
    const Differences marks{all_marks}, changes{after_.picture, &before_.picture};
    std::vector<LaterAddition> additions;
    for (const LaterPlace& place : marked.places) {
        const PixelBox box = place_of(place.rect, frame_, scale_);
        // Marks count even where the page looks as before, as when they repeat the print beneath
        // them. Comments are told of even if nothing shows.
        if (!changes.are_in(box) && !marks.are_in(box) &&
            place.addition.kind != LaterAddition::Kind::Comment)
            continue;
        LaterAddition& addition = additions.emplace_back(place.addition);
        addition.page = page_;
        addition.alters_print =
            alters_print(place, box, !lines_within(looks.lines, box).empty(), former);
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
    // A letter's ink is where the earlier page differs strongly from its drawings, and the place's
    // own ink is where its former look differs strongly from white.
    const Differences changes{after_.picture, &before_.picture, strong_step},
        letter_ink{before_.picture, &before_.drawings, strong_step},
        own_ink{former.picture, nullptr, strong_step};
    // How much of the ink differs now, and how much there is.
    const auto changed_part = [&](const PixelBox& within, const Differences& ink) {
        int all = 0, changed = 0;
        for (const Pixel& pixel : pixels_in(within)) {
            // Changes on blank paper round the ink do not count here.
            if (ink.are_at(pixel)) ++all, changed += changes.are_at(pixel);
        }
        return std::pair(changed, all);
    };
    std::vector<PrintedLine> prompt;
    if (place.filled.is_silent) prompt = lines_within(former.lines, box);
    // Where both apply, the words of the page replace those of the field.
    if (place.is_prompted) prompt = lines_within(before_.lines, box);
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
            // Of 40 pixels of ink within the box, 21 must change; 20 are not enough. Without any
            // ink there, both counts are zero and the letter passes.
            if (2 * changed > all) return true;
            PixelBox inside = middle_of(letter.box);
            const bool goes_on = is_digit(letter) && i + 1 < line.size() && is_digit(line[i + 1]) &&
                                 !line[i + 1].begins_word && letter.quarter_turns == 0;
            // Between two digits of a number the gap counts too, down to the foot, where a point
            // would turn 15 into 1.5.
            if (goes_on) inside.right = line[i + 1].box.left, inside.bottom = letter.box.bottom;
            // One strongly changed pixel is enough here: in the middle of any letter for a field,
            // but only of digits for a comment with letters.
            if ((is_value || (writes && is_digit(letter))) &&
                changes.are_in(inside.intersected(box)))
                return true;
        }
    }
    // The rest judges the place's own former look, so it needs one.
    if (!place.former || place.filled.is_silent) return false;
    // At two pixels for a point, frame lines are sought in strips six pixels wide, and changes in
    // those found do not count.
    const PixelBox inside =
        within_frame(box, static_cast<int>(std::lround(3 * scale_)),
                     [&](const PixelBox& part) { return own_ink.are_in(part); });
    // One or two changed pixels of the former ink are let pass, three are not.
    if (!place.is_list) return changed_part(inside, own_ink).first > 2;
    // Viewers show what was chosen in a bar, with light letters.
    return changed_part(inside, {former.drawings, nullptr, strong_step}).first > 2 ||
           before_.words_in(box) != after_.words_in(box);
}

}  // namespace orvan::pdf

/*
 * Judges the letters of painted texts one by one and builds what remains of each text.
 * letters_under() and letters_outside() make the judges; cut_texts() asks one about each letter,
 * with the way from where the text begins, and files the result in `cuts` under the text's index.
 * It also collects the words that went and the marked sequences around them. RemainingText joins
 * the room of removed letters with the gaps beside them into one number, so that the letters
 * behind stay in place.
 */
#include "text_cut.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "pdfobj/shown_text.h"

namespace orvan::redact {

namespace {

using pdfobj::GraphicsState;
using pdfobj::PaintedText;
using pdfobj::TextElement;

// Whether a box that may be turned or slanted on the page meets an upright one: no line that is
// parallel to any of their sides has them on different sides.
bool meets(const Matrix& placement, const Rect& box, const Rect& mark) {
    // Compares the upright bounds first, which settles the directions of the mark's own sides.
    // Those of the box are left for below.
    if (!overlaps(placement.bounds(box), {mark})) return false;
    const std::array corners{
        placement.apply({box.left, box.bottom}), placement.apply({box.right, box.bottom}),
        placement.apply({box.right, box.top}), placement.apply({box.left, box.top})};
    const std::array mark_corners{Point{mark.left, mark.bottom}, Point{mark.right, mark.bottom},
                                  Point{mark.right, mark.top}, Point{mark.left, mark.top}};
    // Takes the directions across the two sides of the box. If a square of 10 stands at the
    // origin, turned by 45 degrees, its bounds meet a mark from (5, 0) to (7, 1), but across its
    // first side it spans 0 to 10 and the mark ends at about -2.8, so they are apart. Touching
    // counts as meeting.
    return std::ranges::all_of(
        std::array{Point{-placement.b, placement.a}, Point{-placement.d, placement.c}},
        [&](Point across) {
            const auto distance = [&](Point p) { return p.x * across.x + p.y * across.y; };
            const auto [low, high] = std::ranges::minmax(corners, {}, distance);
            const auto [mark_low, mark_high] = std::ranges::minmax(mark_corners, {}, distance);
            return distance(low) <= distance(mark_high) && distance(mark_low) <= distance(high);
        });
}

// In the space of the text, where the letter begins.
Rect letter_box(const Rect& ems, const GraphicsState& state) {
    // The scale acts across only, the rise upwards only. With size 10, scale 0.5 and rise 2, ems
    // of 0 to 0.6 by 0 to 0.7 become 0 to 3 by 2 to 9. A negative size swaps the sides, hence
    // normalised().
    const double across = state.font_size * state.scale;
    return Rect{ems.left * across, ems.bottom * state.font_size + state.rise, ems.right * across,
                ems.top * state.font_size + state.rise}
        .normalised();
}

Rect ink_of(std::uint32_t code, const GraphicsState& state) {
    const std::optional<Rect> ink = state.font->ink(code);
    return ink ? *ink : state.font->room(code);
}

// `offset` is the way to a letter's origin from where the text begins.
Matrix letter_place(const PaintedText& text, double offset, const Matrix& placement) {
    const GraphicsState& state = *text.state;
    return moved_along(offset, state).then(text.matrix).then(state.matrix).then(placement);
}

// Gathers what takes the place of letters and of the gaps between and beside them into one: several
// numbers would tell how wide each letter was.
class RemainingText {
  public:
    explicit RemainingText(const GraphicsState& state) : state_(state) {}

    void keep(const TextElement& letter) {
        close_gap();
        elements_.push_back(letter);
    }
    void add_gap(const TextElement& gap) {
        distance_ += advance_of(gap, state_);
        plain_gaps_.push_back(gap);
    }
    void remove(const TextElement& letter) {
        distance_ += advance_of(letter, state_);
        has_removed_ = true;
    }

    // Nothing comes behind the last letter but, maybe, another text, which keeps its place anyway.
    std::vector<TextElement> elements() && { return std::move(elements_); }

  private:
    void close_gap() {
        const double unit = em_of(state_);
        // Gaps between letters that both stay are put back as written. Otherwise one number covers
        // all: with a unit of 10, a removed letter of 6 and a gap of 1 give -700. A unit of 0
        // allows no number.
        if (!has_removed_) {
            elements_.insert(elements_.end(), plain_gaps_.begin(), plain_gaps_.end());
        } else if (unit != 0) {
            elements_.push_back({.gap = std::round(-distance_ * 1e6 / unit) / 1000});
        }
        plain_gaps_.clear();
        distance_ = 0;
        has_removed_ = false;
    }

    const GraphicsState& state_;
    std::vector<TextElement> elements_;
    std::vector<TextElement> plain_gaps_;
    double distance_ = 0;
    bool has_removed_ = false;
};

// None when no letter goes.
std::optional<std::vector<TextElement>> remaining_elements(const PaintedText& text,
                                                           const Matrix& placement,
                                                           const LetterJudge& goes,
                                                           std::u32string& removed) {
    const GraphicsState& state = *text.state;
    const std::vector<TextElement> elements = text_elements(text.operand, *state.font);
    RemainingText remaining(state);
    double offset = 0;
    bool is_cut = false;
    for (const TextElement& element : elements) {
        if (!element.is_letter) {
            // Gaps that move on by more than 200 thousandths count as a space in the removed
            // words, so [(a) -250 (b)] reads as "a b". What remains is not affected.
            constexpr double between_words = -200;
            if (element.gap < between_words) removed += U' ';
            remaining.add_gap(element);
        } else if (goes(text, offset, element.code, placement)) {
            remaining.remove(element);
            removed += state.font->text(element.code);
            is_cut = true;
        } else {
            remaining.keep(element);
        }
        // Removed letters count too, as the judge needs the places from before the cut.
        offset += advance_of(element, state);
    }
    // Not the same as an empty list, which means that every letter went.
    if (!is_cut) return std::nullopt;
    return std::move(remaining).elements();
}

}  // namespace

Rect middle_of(const Rect& ink, double em) {
    // A quarter goes off each side, but no more than this: ink 0.4 em wide loses 0.1 on either
    // side, ink 2 em wide just 0.15. A mark that merely grazes a letter thus does not take it.
    const double most = 0.15 * em;  // where one letter draws a whole word
    const double across = std::min(ink.width() / 4, most);
    const double up = std::min(ink.height() / 4, most);
    return {ink.left + across, ink.bottom + up, ink.right - across, ink.top - up};
}

LetterJudge letters_under(const Boxes& marks, SeenPlace seen) {
    // The marks are held by reference, so they have to outlive the judge.
    return [&marks, seen = std::move(seen)](const PaintedText& text, double offset,
                                            std::uint32_t code, const Matrix& placement) {
        const Rect ink = ink_of(code, *text.state);
        const Matrix to_page = letter_place(text, offset, placement);
        // Nobody sees it there, and nothing could lead to it from elsewhere.
        constexpr double farthest = 1e30;
        // Written so that NaN fails as well, and the letter goes.
        const bool has_place = std::abs(to_page.e) < farthest && std::abs(to_page.f) < farthest;
        if (!has_place) return true;
        constexpr int invisible = 3;
        if (seen && text.state->render_mode == invisible) {
            // Letters in this mode paint nothing, so `seen` tells which place counts for them.
            // That place has no em; the sum of its sides stands in for it and limits the trim once
            // one side is over one and a half times the other.
            const Rect place = seen(to_page.bounds(letter_box(ink, *text.state)));
            return overlaps(middle_of(place, place.width() + place.height()), marks);
        }
        const Rect box = letter_box(middle_of(ink, 1), *text.state);
        return std::ranges::any_of(marks,
                                   [&](const Rect& mark) { return meets(to_page, box, mark); });
    };
}

LetterJudge letters_outside(const Rect& box) {
    return [box](const PaintedText& text, double offset, std::uint32_t code,
                 const Matrix& placement) {
        const Rect ink = letter_box(ink_of(code, *text.state), *text.state);
        // A letter stays if any of its ink may reach into the box, judged by upright bounds. Texts
        // that clip are left whole, since without their letters the clip would change.
        return !text.clips && !overlaps(letter_place(text, offset, placement).bounds(ink), {box});
    };
}

void cut_texts(const pdfobj::PagePainting& painting, const Matrix& placement,
               const LetterJudge& goes, ContentCuts& cuts, CutSequences& sequences,
               std::u32string& removed) {
    for (std::size_t i = 0; i < painting.texts.size(); ++i) {
        auto remaining = remaining_elements(painting.texts[i], placement, goes, removed);
        // Added even if nothing of this text went, so that words from separate texts do not run
        // together.
        if (!painting.texts[i].is_followed) removed += U' ';
        if (!remaining) continue;
        cuts.texts[i] = std::move(*remaining);
        // Goes from the innermost sequence outwards through the parents; a negative index ends the
        // way.
        for (int mark = painting.texts[i].mark; mark >= 0;
             mark = painting.marks[static_cast<std::size_t>(mark)].parent) {
            sequences.insert(static_cast<std::size_t>(mark));
        }
    }
}

}  // namespace orvan::redact

/*
 * Cuts the letters under marks out of shown texts. `cut_texts` takes each text apart into letters
 * and gaps, has `LetterJudge` place the letters on the page and compare them with the marks, and
 * lets `RemainingText` rebuild the operand with a gap where letters went, so that the others stay
 * where they were. What was cut is gathered in `removed`, and the marked sequences around a cut
 * text in `sequences`. Where the font is unknown, a text goes or stays as a whole.
 */
#include "text_cut.h"

#include <algorithm>
#include <cmath>

#include "pdfobj/shown_text.h"

namespace orvan::redact {

namespace {

using pdfobj::GraphicsState;
using pdfobj::PaintedText;
using pdfobj::TextElement;

class LetterJudge {
  public:
    LetterJudge(const Matrix& placement, const Boxes& marks, LetterBox letter_box)
        : placement_(placement), marks_(marks), letter_box_(letter_box) {}

    // `offset` is the way to its origin from where the text begins.
    bool is_hit(const PaintedText& text, double offset, std::uint32_t code) const {
        const GraphicsState& state = *text.state;
        const double width = state.font->width(code);
        // A blank goes with what is around it: only its middle counts.
        const Rect blank{0, 0, width, 0.3};
        Rect box = state.font->ink(code).value_or(blank);
        // Widens the ink to the whole advance and to a height from -0.3 to 1 em, but never shrinks
        // it. Ink from 0.05 to 0.45 across and 0 to 0.7 up, in a letter 0.5 wide, is judged as 0
        // to 0.5 and -0.3 to 1.
        if (letter_box_ == LetterBox::Loose) {
            box = {std::min(box.left, 0.0), std::min(box.bottom, -0.3), std::max(box.right, width),
                   std::max(box.top, 1.0)};
        }
        return is_under_mark(text, scaled(box, state, offset));
    }

    // Where the letters of a font end is not always known, but mostly which way they go. Each has
    // one byte at least.
    bool may_be_hit(const PaintedText& text, const std::vector<TextElement>& bytes) const {
        using Direction = pdfobj::FontCodes::Direction;
        const GraphicsState& state = *text.state;
        constexpr double room = 0.3;
        const auto count = static_cast<double>(bytes.size());
        const double spacing =
            state.font_size == 0 ? 0 : std::abs(state.char_spacing / state.font_size);
        // Counts a full em for each element, gaps included. Four elements with a spacing of 0.1
        // and one gap of -500 give 4 * 1.1 + 0.5 = 4.9 ems, and `back` becomes 0.3 + 0.3 = 0.6.
        double length = count * (1 + spacing);
        double back = room;  // gaps narrower than a letter lead nowhere before the first one
        for (const TextElement& element : bytes) {
            const double gap = std::abs(element.gap) / 1000;
            length += gap;
            back += std::max(gap + spacing - room, 0.0);
        }
        // With no known direction the text may run any way, so it is judged by a square around its
        // origin.
        Rect ems{-length, -length, length, length};
        if (state.font->direction() == Direction::Down) {
            ems = {-0.5, -length - room, 0.5, back};
        }
        if (state.font->direction() == Direction::Across) ems = {-back, -room, length, 1};
        return is_under_mark(text, scaled(ems, state, 0));
    }

  private:
    // From ems to the space of the text: the scale counts only across, the rise only upwards. Size
    // 10 at scale 0.5 and offset 20 turn 0 to 0.6 ems across into 20 to 23. A negative size swaps
    // the edges, which `normalised` has to put right.
    static Rect scaled(const Rect& ems, const GraphicsState& state, double offset) {
        const double across = state.font_size * state.scale;
        return Rect{offset + ems.left * across, state.rise + ems.bottom * state.font_size,
                    offset + ems.right * across, state.rise + ems.top * state.font_size}
            .normalised();
    }

    bool is_under_mark(const PaintedText& text, const Rect& box) const {
        return overlaps(text.matrix.then(text.state->matrix).then(placement_).bounds(box), marks_);
    }

    const Matrix& placement_;
    const Boxes& marks_;
    LetterBox letter_box_;
};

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
        // A gap is in thousandths of an em and moves back when positive, hence the minus below. A
        // removed letter that advanced by 6 at size 10 and scale 1 becomes -600. Where nothing was
        // removed, the gaps go out as they came. A unit of 0 cannot be divided by, so no gap is
        // written then.
        const double unit = state_.font_size * state_.scale;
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

// None when no letter is hit.
std::optional<std::vector<TextElement>> remaining_elements(const PaintedText& text,
                                                           const LetterJudge& judge,
                                                           std::u32string& removed) {
    const GraphicsState& state = *text.state;
    const std::vector<TextElement> elements = text_elements(text.operand, *state.font);
    if (!state.font->is_known()) {
        if (!judge.may_be_hit(text, elements)) return std::nullopt;
        // Empty, unlike no value, means that the whole text goes. Nothing joins `removed` here.
        return std::vector<TextElement>();
    }
    RemainingText remaining(state);
    double offset = 0;
    bool is_cut = false;
    for (const TextElement& element : elements) {
        if (!element.is_letter) {
            // A jump of more than a fifth of an em parts words. The space is added even if no
            // letter beside it goes.
            constexpr double between_words = -200;
            if (element.gap < between_words) removed += U' ';
            remaining.add_gap(element);
        } else if (judge.is_hit(text, offset, element.code)) {
            remaining.remove(element);
            removed += state.font->text(element.code);
            is_cut = true;
        } else {
            remaining.keep(element);
        }
        // Cut letters count too, as the next one is judged where it stood before the cut.
        offset += advance_of(element, state);
    }
    if (!is_cut) return std::nullopt;
    return std::move(remaining).elements();
}

}  // namespace

bool overlaps(const Rect& rect, const Boxes& boxes) {
    return std::any_of(boxes.begin(), boxes.end(), [&](const Rect& box) {
        return rect.left < box.right && rect.right > box.left && rect.bottom < box.top &&
               rect.top > box.bottom;
    });
}

bool lies_within(const Rect& rect, const Boxes& boxes) {
    return std::any_of(boxes.begin(), boxes.end(), [&](const Rect& box) {
        return rect.left >= box.left && rect.right <= box.right && rect.bottom >= box.bottom &&
               rect.top <= box.top;
    });
}

void cut_texts(const pdfobj::PagePainting& painting, const Matrix& placement,
               const MarkedLetters& letters, ContentCuts& cuts, CutSequences& sequences,
               std::u32string& removed) {
    const LetterJudge judge(placement, letters.marks, letters.box);
    for (std::size_t i = 0; i < painting.texts.size(); ++i) {
        auto remaining = remaining_elements(painting.texts[i], judge, removed);
        if (!painting.texts[i].is_followed) removed += U' ';
        if (!remaining) continue;
        cuts.texts[i] = std::move(*remaining);
        // From the innermost marked sequence outwards; a negative index ends the chain.
        for (int mark = painting.texts[i].mark; mark >= 0;
             mark = painting.marks[static_cast<std::size_t>(mark)].parent) {
            sequences.insert(static_cast<std::size_t>(mark));
        }
    }
}

}  // namespace orvan::redact

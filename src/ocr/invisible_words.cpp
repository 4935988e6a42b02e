/*
 * Picks out the words that a recognition has laid over a scanned page and finds the one that lies
 * in a given area. Texts of a painting are measured in page space first, so that origin, direction
 * and width hold for turned words as well. The search then scores each measured word against the
 * area, and the lowest score wins. What it returns points into the caller's vector, so that vector
 * must stay unchanged for as long as the pointer is used.
 */
#include "invisible_words.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "placement.h"
#include "scanned_look.h"

namespace orvan::ocr {

namespace {

// The text render mode of PDF that neither fills nor strokes.
constexpr int invisible = 3;

// Elements that are not letters, such as shifts between them, count as white space. A letter whose
// code has no text doesn't: nobody knows what it shows.
bool is_white_space(const pdfobj::TextElement& element, const pdfobj::FontCodes& font) {
    if (!element.is_letter) return true;
    const std::u32string& text = font.text(element.code);
    return !text.empty() &&
           std::ranges::all_of(text, [](char32_t c) { return c <= U' ' || c == U'\u00A0'; });
}

double distance(Point from, Point to) {
    return std::hypot(to.x - from.x, to.y - from.y);
}

std::optional<InvisibleWord> measure(const pdfobj::PagePainting& painting, std::size_t index) {
    const pdfobj::PaintedText& text = painting.texts[index];
    const pdfobj::GraphicsState& state = *text.state;
    const bool is_recognised = state.render_mode == invisible || look_in(painting, text);
    // The font has to be checked before word_elements is called, which uses it without asking.
    if (!is_recognised || !state.font || !state.font->is_known()) return std::nullopt;
    const std::vector<pdfobj::TextElement> elements = word_elements(text);
    // Blanks stand for ink that nobody could read.
    const bool is_blank = elements.empty() || is_white_space(elements.back(), *state.font);
    if (is_blank && !is_seen_in_scan(painting, text)) return std::nullopt;
    const Matrix to_page = text.matrix.then(state.matrix);
    const Point origin = to_page.apply({0, 0});
    const Point end = to_page.apply({pdfobj::advance_of(elements, state), 0});
    const double width = distance(origin, end);
    // Written this way round, the test also turns away a width that is not a number. The direction
    // below divides by it.
    if (!(width > 0)) return std::nullopt;
    return InvisibleWord{.text = index,
                         .origin = origin,
                         .direction = {(end.x - origin.x) / width, (end.y - origin.y) / width},
                         .width = width,
                         .size = distance(origin, to_page.apply({0, state.font_size}))};
}

constexpr double elsewhere = std::numeric_limits<double>::max();

// How far the word is from filling the area.
double difference(const InvisibleWord& word, const Rect& area) {
    // The area as seen from the word's origin, along its baseline and above it. It stands upright
    // around a word that may not, and was turned again just now: both times it grew around its
    // middle.
    const auto [x, y] = word.direction;
    // Turns the page until the word's baseline runs along the x axis, the reverse of the turn in
    // area_of.
    const Matrix along{x, -y, y, x, 0, 0};
    const Point origin = along.apply(word.origin);
    const Rect seen = along.bounds(area);
    const double aside = std::abs((seen.left + seen.right - word.width) / 2 - origin.x);
    const double above =
        std::abs(height_outside_line((seen.bottom + seen.top) / 2 - origin.y, word.size));
    constexpr double near = 3;
    // Middles may lie half a word apart: 20 points for a width of 40, but 3 for a width of 4,
    // where half would be too strict.
    if (aside > std::max(word.width / 2, near) || above > std::max(seen.height() / 2, near)) {
        return elsewhere;
    }
    // If the area reaches from 10 to 60 and a word of width 40 starts at 12, the middles are 3
    // apart and the widths differ by 10, which gives 3 + 5 and the difference in height.
    return aside + above + std::abs(word.width - seen.width()) / 2;
}

}  // namespace

std::vector<pdfobj::TextElement> word_elements(const pdfobj::PaintedText& text) {
    std::vector<pdfobj::TextElement> elements =
        pdfobj::text_elements(text.operand, *text.state->font);
    while (elements.size() > 1 && is_white_space(elements.back(), *text.state->font))
        elements.pop_back();
    return elements;
}

std::vector<InvisibleWord> find_invisible_words(const pdfobj::PagePainting& painting) {
    std::vector<InvisibleWord> words;
    for (std::size_t i = 0; i < painting.texts.size(); ++i) {
        if (const auto word = measure(painting, i)) words.push_back(*word);
    }
    return words;
}

Rect area_of(const InvisibleWord& word) {
    const auto [x, y] = word.direction;
    // A level word at (100, 200) with size 10 and width 30 gets the area from 100 to 130 across
    // and from 197.5 to 208 upwards.
    return Matrix{x, y, -y, x, word.origin.x, word.origin.y}.bounds(
        {0, -0.25 * word.size, word.width, 0.8 * word.size});
}

const InvisibleWord* word_in(const std::vector<InvisibleWord>& words, const Rect& area) {
    const auto difference_of = [&](const InvisibleWord& word) { return difference(word, area); };
    const auto best = std::ranges::min_element(words, {}, difference_of);
    // Even the best word may be elsewhere, so its score is looked at once more.
    return best != words.end() && difference_of(*best) < elsewhere ? &*best : nullptr;
}

}  // namespace orvan::ocr

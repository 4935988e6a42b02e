#include "invisible_words.h"

#include <algorithm>
#include <cmath>

namespace orvan::ocr {

namespace {

constexpr int invisible = 3;

bool is_white_space(const pdfobj::TextElement& element, const pdfobj::FontCodes& font) {
    if (!element.is_letter) return true;
    const std::u32string& text = font.text(element.code);
    return !text.empty() &&
           std::ranges::all_of(text, [](char32_t c) { return c <= U' ' || c == U'\u00A0'; });
}

double distance(Point from, Point to) {
    return std::hypot(to.x - from.x, to.y - from.y);
}

std::optional<InvisibleWord> measure(const pdfobj::PaintedText& text, std::size_t index) {
    const pdfobj::GraphicsState& state = *text.state;
    if (state.render_mode != invisible || !state.font || !state.font->is_known()) {
        return std::nullopt;
    }
    const std::vector<pdfobj::TextElement> elements = word_elements(text);
    const Matrix to_page = text.matrix.then(state.matrix);
    const Point origin = to_page.apply({0, 0});
    const Point end = to_page.apply({pdfobj::advance_of(elements, state), 0});
    const double width = distance(origin, end);
    if (!(width > 0)) return std::nullopt;
    return InvisibleWord{.text = index,
                         .origin = origin,
                         .direction = {(end.x - origin.x) / width, (end.y - origin.y) / width},
                         .width = width,
                         .size = distance(origin, to_page.apply({0, state.font_size}))};
}

// How far the height lies outside of the line that the word stands in. Where in the line its ink
// is cannot be told from its letters: a dash, a speck or a stroke may have been read as any of
// them.
double outside_of_line(const InvisibleWord& word, double height_above_baseline) {
    constexpr double deepest = -0.25;  // ems
    constexpr double tallest = 0.8;
    return std::abs(height_above_baseline -
                    std::clamp(height_above_baseline, deepest * word.size, tallest * word.size));
}

// How far the word is from filling the area; none when it lies elsewhere.
std::optional<double> difference(const InvisibleWord& word, const Rect& area) {
    // The area as seen from the word's origin, along its baseline and above it.
    const auto [x, y] = word.direction;
    const Matrix along{x, -y, y, x, 0, 0};
    const Point origin = along.apply(word.origin);
    const Rect seen = along.bounds(area);
    const Point middle{(seen.left + seen.right) / 2, (seen.bottom + seen.top) / 2};
    // The area stands upright around a word that may not, and was turned again just now. Both times
    // it grew around its middle, by what it measures the other way.
    const double grown = std::min(2 * std::abs(x * y), 0.7);
    const double least = std::max(seen.width() / 2, 0.1);
    const double width =
        std::max((seen.width() - grown * seen.height()) / (1 - grown * grown), least);
    const double height = std::max(seen.height(), 0.1);

    const double aside = std::abs(origin.x - (middle.x - width / 2));
    const double above = outside_of_line(word, middle.y - origin.y);
    const double wider = std::abs(word.width - width);
    if (aside > 6 || above > std::max(0.5 * height, 3.0)) return std::nullopt;
    return aside + above + 0.5 * wider;
}

}  // namespace

std::vector<pdfobj::TextElement> word_elements(const pdfobj::PaintedText& text) {
    std::vector<pdfobj::TextElement> elements =
        pdfobj::text_elements(text.operand, *text.state->font);
    while (!elements.empty() && is_white_space(elements.back(), *text.state->font))
        elements.pop_back();
    return elements;
}

std::vector<InvisibleWord> find_invisible_words(const pdfobj::PagePainting& painting) {
    std::vector<InvisibleWord> words;
    for (std::size_t i = 0; i < painting.texts.size(); ++i) {
        if (const auto word = measure(painting.texts[i], i)) words.push_back(*word);
    }
    return words;
}

const InvisibleWord* word_in(const std::vector<InvisibleWord>& words, const Rect& area) {
    const InvisibleWord* best = nullptr;
    double least = 0;
    for (const InvisibleWord& word : words) {
        const std::optional<double> found = difference(word, area);
        if (!found || (best != nullptr && *found >= least)) continue;
        best = &word;
        least = *found;
    }
    return best;
}

}  // namespace orvan::ocr

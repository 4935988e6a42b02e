/*
 * Answers where a reader goes on from one sign of a page, and how letters stand to each other. The
 * constructor prepares texts, character tables and lines for the blocks, and the queries then only
 * read them. A Spot counts the signs of a block's spelling, while lines and boxes count the
 * characters of its text, so queries translate through the spelling's sources, and spot_of goes
 * the opposite way. character_below builds on ways_on, and are_evenly_apart on gap_beside.
 */
#include "text_neighbours.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>

#include "pdf/text/search/line_rects.h"

namespace orvan::redact {

namespace {

std::vector<std::u32string> block_texts_of(const pdf::PageTextLayout& layout) {
    std::vector<std::u32string> texts;
    for (const pdf::TextBlock& block : layout)
        texts.push_back(pdf::block_text(block));
    return texts;
}

// How far two boxes of one line are apart, whichever way it runs.
float distance(const NormRect& one, const NormRect& other) {
    // On a horizontal line the boxes overlap in height, so both vertical terms are negative and
    // the gap between the sides wins. From x 0.10 with width 0.02 to x 0.13 it is 0.01. Overlap in
    // both directions gives a negative result.
    return std::max({other.x - one.x - one.width, one.x - other.x - other.width,
                     other.y - one.y - one.height, one.y - other.y - other.height});
}

}  // namespace

bool stands_alone(std::u32string_view signs, std::size_t letter) {
    std::size_t next = letter + 1;
    // Signs that carry flags belong to the letter before them, so the gap is looked for behind
    // them.
    while (next < signs.size() && signs[next] != without_flags(signs[next]))
        ++next;
    return (letter == 0 || is_gap(signs[letter - 1])) &&
           (next == signs.size() || is_gap(signs[next]));
}

// `layout` and `texts` run in parallel: entry n of one belongs to entry n of the other.
// `block_texts_` has to be declared before `lines_` in the class, since `lines_` is built from it.
TextNeighbours::TextNeighbours(const pdf::PageTextLayout& layout,
                               const std::vector<Spelling>& texts)
    : layout_(layout),
      texts_(texts),
      block_texts_(block_texts_of(layout)),
      lines_(layout, block_texts_) {
    for (std::size_t block = 0; block < layout_.size(); ++block) {
        tables_.push_back(pdf::build_character_table(layout_[block].runs));
        for (std::size_t i = 0; i < texts_[block].codes.size(); ++i)
            if (pdf::is_without_blanks(texts_[block].codes[i])) characters_.push_back({block, i});
    }
}

const PageLine* TextNeighbours::line_of(Spot spot) const {
    return lines_.line_of(spot.block, texts_[spot.block].sources[spot.sign]);
}

Spot TextNeighbours::spot_of(std::size_t block, std::uint32_t character) const {
    const auto& [codes, sources] = texts_[block];
    // The search needs ascending sources. With sources 0, 1, 1, 4, character 2 leads to the sign
    // at index 3. A character behind the last source ends at the last sign.
    auto sign =
        static_cast<std::size_t>(std::ranges::lower_bound(sources, character) - sources.begin());
    while (sign + 1 < codes.size() && is_gap(codes[sign]))
        ++sign;
    return {block, std::min(sign, codes.size() - 1)};
}

std::vector<TextNeighbours::Next> TextNeighbours::ways_on(Spot spot) const {
    const PageLine* line = line_of(spot);
    if (!line) return {};
    std::vector<Next> next;
    // In scans, each word of a line may be a text of its own.
    if (const PageLine* piece = lines_.piece_beside(*line))
        next.push_back({spot_of(piece->block, piece->begin), true});
    for (const Way& way : lines_.ways_on(*line))
        if (!way.begins_row)
            next.push_back(
                {spot_of(way.line->block, way.line->begin), way.is_beside, way.leaves_text});
    return next;
}

bool TextNeighbours::are_whole_lines(Spot first, Spot last) const {
    const std::u32string &before = texts_[first.block].codes, &behind = texts_[last.block].codes;
    return (first.sign == 0 || before[first.sign - 1] == line_end) &&
           (last.sign + 1 == behind.size() || behind[last.sign + 1] == line_end);
}

bool TextNeighbours::begin_alike(Spot letter, Spot other) const {
    const PageLine *line = line_of(letter), *next = line_of(other);
    return line && next &&
           lines_.begin_alike(*line, texts_[letter.block].sources[letter.sign], *next,
                              texts_[other.block].sources[other.sign]);
}

const NormRect* TextNeighbours::box_of(Spot spot) const {
    return pdf::visible_box(tables_[spot.block][texts_[spot.block].sources[spot.sign]]);
}

std::optional<Spot> TextNeighbours::character_below(Spot spot) const {
    const NormRect* box = box_of(spot);
    if (!box) return std::nullopt;
    // Measured between the centres, and positive when the other box lies further left.
    const auto way_left = [&](const NormRect& other) {
        return box->x + box->width / 2 - other.x - other.width / 2;
    };
    for (const auto& [line, is_beside, leaves_text] : ways_on(spot)) {
        if (is_beside) continue;
        // Without a line the end is 0, which no source is below, so the loop is skipped.
        const std::uint32_t end = line_of(line) ? line_of(line)->end : 0;
        const std::vector<std::uint32_t>& sources = texts_[line.block].sources;
        for (Spot below = line; below.sign < sources.size() && sources[below.sign] < end;
             ++below.sign) {
            const NormRect* place = box_of(below);
            if (place && std::abs(way_left(*place)) < std::max(box->width, place->width) / 2)
                return below;
        }
    }
    // Nothing lies below, so the next column to the left is looked for, and its highest character.
    std::optional<Spot> top;
    const NormRect* first = nullptr;
    for (const Spot other : characters_) {
        const NormRect* place = box_of(other);
        if (!place || way_left(*place) < box->width / 2) continue;
        // Half a width decides whether two characters share a column. With a width of 10 and a
        // candidate 30 to the left, one at 12 is nearer by 18 and replaces it. One at 14 then
        // replaces that only if it is higher. The infinity takes the first candidate and also
        // keeps `first` from being read while it is null.
        const float nearer = first ? way_left(*first) - way_left(*place) : INFINITY;
        const bool is_higher = std::abs(nearer) < box->width / 2 && place->y < first->y;
        if (nearer < box->width / 2 && !is_higher) continue;
        top = other;
        first = place;
    }
    return top;
}

std::optional<float> TextNeighbours::gap_beside(Spot spot, int step) const {
    constexpr float nothing = 5e-5F;  // of a page; places are rounded
    const auto& [signs, sources] = texts_[spot.block];
    const NormRect* letter = box_of(spot);
    // A step of -1 wraps around as an unsigned number. Going back from sign 0 gives a huge index,
    // which ends the loop.
    for (std::size_t i = spot.sign + static_cast<std::size_t>(step); letter && i < signs.size();
         i += static_cast<std::size_t>(step)) {
        if (signs[i] == line_end) break;
        // One character can be spelled with several signs. They share a source and so a box, and
        // have no gap between them.
        if (signs[i] == blank || sources[i] == sources[spot.sign]) continue;
        // Some signs are moved below the letter before.
        const NormRect* other = box_of({spot.block, i});
        if (!other || !u_isalnum(static_cast<UChar32>(without_flags(signs[i])))) break;
        const float gap = distance(*letter, *other);
        if (std::abs(gap) > nothing) return gap;
        letter = other;  // parts of a ligature lie side by side
        spot.sign = i;
    }
    return std::nullopt;
}

bool TextNeighbours::are_evenly_apart(Spot letter, Spot next) const {
    constexpr float least_between_words = 2;  // times the gaps within them
    if (letter.block != next.block) return false;
    const std::optional<float> gap = gap_beside(letter, 1);
    const std::optional<float> before = gap_beside(letter, -1), behind = gap_beside(next, 1);
    if (!gap || (!before && !behind)) return false;
    // A missing neighbour becomes infinite, so the other one decides. With gaps of 0.002 and 0.003
    // beside the pair, a gap of 0.0039 is still even and one of 0.004 is not.
    const float beside = std::min(before.value_or(INFINITY), behind.value_or(INFINITY));
    return *gap < least_between_words * beside;
}

}  // namespace orvan::redact

/*
 * Answers what stands next to a sign on a page: the line beside or below, the top of the next
 * column, the next character of a vertical text, and the gap to the letter beside. A `Spot` is a
 * block and a sign in its spelling; `sources` leads from the sign to its place in the block's
 * text, by which lines and character boxes are found. Baselines grow upwards here, while the `y`
 * of boxes grows downwards.
 */
#include "text_neighbours.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>

#include "pdf/text/search/line_rects.h"

namespace orvan::redact {

namespace {

std::vector<std::u32string> texts_of(const pdf::PageTextLayout& layout) {
    std::vector<std::u32string> texts;
    for (const pdf::TextBlock& block : layout)
        texts.push_back(pdf::block_text(block));
    return texts;
}

// How far two boxes of one line are apart, whichever way it runs.
float distance(const NormRect& one, const NormRect& other) {
    // Boxes that are apart on an axis give a positive difference there, and overlapping ones a
    // negative result. From 0.10 to 0.12 and from 0.13 to 0.15 in x are 0.01 apart.
    return std::max({other.x - one.x - one.width, one.x - other.x - other.width,
                     other.y - one.y - one.height, one.y - other.y - other.height});
}

}  // namespace

bool is_cjk(char32_t character) {
    if (character < 0x2E80) return false;
    const auto code = static_cast<UChar32>(character);
    // The wide space 0x3000 does not count, nor do the half-width kana from 0xFF66 on.
    return u_hasBinaryProperty(code, UCHAR_IDEOGRAPHIC) ||
           (character > 0x3000 && character <= 0x30FF) ||
           (character >= 0xFF00 && character <= 0xFF65);
}

bool stands_alone(std::u32string_view signs, std::size_t letter) {
    std::size_t next = letter + 1;
    // Flagged signs behind the letter count with it, so the gap is looked for after them.
    while (next < signs.size() && signs[next] != without_flags(signs[next]))
        ++next;
    return (letter == 0 || is_gap(signs[letter - 1])) &&
           (next == signs.size() || is_gap(signs[next]));
}

TextNeighbours::TextNeighbours(const pdf::PageTextLayout& layout,
                               const std::vector<Spelling>& texts)
    : layout_(layout), texts_(texts), lines_(layout, texts_of(layout)) {
    for (std::size_t block = 0; block < layout_.size(); ++block) {
        tables_.push_back(pdf::build_character_table(layout_[block].runs));
        for (std::size_t i = 0; i < texts_[block].codes.size(); ++i)
            if (is_cjk(texts_[block].codes[i])) characters_.push_back({block, i});
    }
}

const PageLine* TextNeighbours::line_of(Spot spot) const {
    const std::uint32_t place = texts_[spot.block].sources[spot.sign];
    const auto line = std::ranges::find_if(lines_.all(), [&](const PageLine& one) {
        return one.block == spot.block && one.begin <= place && place < one.end;
    });
    return line == lines_.all().end() ? nullptr : &*line;
}

Spot TextNeighbours::begin_of(const PageLine& line) const {
    const auto& [codes, sources] = texts_[line.block];
    // The first sign at or after the line's begin, for which `sources` has to be sorted; gaps
    // there are passed over. The spelling must hold at least one sign, or `codes.size() - 1` wraps
    // around.
    auto sign =
        static_cast<std::size_t>(std::ranges::lower_bound(sources, line.begin) - sources.begin());
    while (sign + 1 < codes.size() && is_gap(codes[sign]))
        ++sign;
    return {line.block, std::min(sign, codes.size() - 1)};
}

std::optional<Spot> TextNeighbours::line_beside(Spot spot) const {
    const PageLine* line = line_of(spot);
    const PageLine* next = line ? lines_.beside(*line) : nullptr;
    return next ? std::optional(begin_of(*next)) : std::nullopt;
}

// Type of one text is of one size, or nearly. Recognition guesses the size of each line.
bool TextNeighbours::are_alike(const PageLine& line, const PageLine& other) const {
    // 1.25 lets 10 go with 12 but not with 13; over an image, 1.5 lets it go with 14.
    const float most = layout_[line.block].over_image ? 1.5F : 1.25F;
    const float size = line.place->size, next = other.place->size;
    return size < most * next && next < most * size;
}

std::vector<Spot> TextNeighbours::lines_below(Spot spot) const {
    const PageLine* line = line_of(spot);
    if (!line) return {};
    const pdf::LinePlace& place = *line->place;
    // The words of a line that is stretched to the edges of its column may be lines of their own,
    // and the next one begins below the first of them.
    const auto begins_next = [&](const pdf::LinePlace& other) {
        // Goes back piece by piece until one begins where `other` does, within a quarter of the
        // type size.
        const PageLine* before = line;
        while (before && std::abs(before->place->left - other.left) >= place.size / 4)
            before = lines_.beside(*before, -1);
        return before != nullptr;
    };
    std::vector<const PageLine*> below;
    float top = -INFINITY;
    for (const PageLine* other : lines_.below(*line, 2)) {  // what is further away is another text
        const pdf::LinePlace& next = *other->place;
        if (!are_alike(*line, *other) || !(overlap(*line, *other) || begins_next(next))) continue;
        below.push_back(other);
        top = std::max(top, next.baseline);
    }
    std::vector<Spot> begins;
    // Keeps the pieces of the topmost row alone. At size 12 and baselines 700, 698 and 686, the
    // first two are within 3 of the highest.
    for (const PageLine* other : below)
        if (other->place->baseline >= top - place.size / 4) begins.push_back(begin_of(*other));
    return begins;
}

bool TextNeighbours::overlap(const PageLine& line, const PageLine& other) {
    return other.place->left < line.place->right && line.place->left < other.place->right;
}

bool TextNeighbours::has_line_below(const PageLine& line) const {
    return std::ranges::any_of(lines_.below(line, 2),
                               [&](const PageLine* other) { return overlap(line, *other); });
}

std::vector<Spot> TextNeighbours::next_columns(Spot spot) {
    const PageLine* line = line_of(spot);
    // Only the last line of a column goes on in another.
    if (!line || has_line_below(*line)) return {};
    // Worked out on the first call and kept: the lines that have none overlapping close above
    // them.
    if (!tops_) {
        std::vector<bool> are_below(lines_.all().size());
        for (const PageLine& above : lines_.all())
            for (const PageLine* other : lines_.below(above, 2))
                if (overlap(above, *other)) are_below[lines_.index_of(*other)] = true;
        tops_.emplace();
        for (const PageLine& top : lines_.all())
            if (!are_below[lines_.index_of(top)]) tops_->push_back(&top);
    }
    std::vector<Spot> next;
    // A column that follows lies wholly to the right and begins higher up than the line.
    for (const PageLine* top : *tops_)
        if (lines_.run_alike(*line, *top) && are_alike(*line, *top) &&
            top->place->left > line->place->right && top->place->baseline > line->place->baseline)
            next.push_back(begin_of(*top));
    return next;
}

const NormRect* TextNeighbours::box_of(Spot spot) const {
    return pdf::visible_box(tables_[spot.block][texts_[spot.block].sources[spot.sign]]);
}

std::optional<Spot> TextNeighbours::character_below(Spot spot) const {
    const NormRect* box = box_of(spot);
    if (!box) return std::nullopt;
    // Positive when the middle of `other` is to the left, where the next column of vertical text
    // follows.
    const auto way_left = [&](const NormRect& other) {
        return box->x + box->width / 2 - other.x - other.width / 2;
    };
    for (const Spot line : lines_below(spot)) {
        const std::uint32_t end = line_of(line) ? line_of(line)->end : 0;
        const std::vector<std::uint32_t>& sources = texts_[line.block].sources;
        for (Spot below = line; below.sign < sources.size() && sources[below.sign] < end;
             ++below.sign) {
            const NormRect* place = box_of(below);
            if (place && std::abs(way_left(*place)) < std::max(box->width, place->width) / 2)
                return below;
        }
    }
    std::optional<Spot> top;
    const NormRect* first = nullptr;
    for (const Spot other : characters_) {
        const NormRect* place = box_of(other);
        if (!place || way_left(*place) < box->width / 2) continue;
        // Positive when this one is nearer than the best so far. For the first candidate it is
        // infinite, which also keeps `is_higher` from reading `first` while it is null. Within
        // half a width both count as one column, and the higher wins: at width 0.02, ways of 0.030
        // and 0.034 are alike, but 0.06 gives way to 0.03.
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
    // A step of -1 from 0 wraps to a huge index, which ends the loop at the front too.
    for (std::size_t i = spot.sign + static_cast<std::size_t>(step); letter && i < signs.size();
         i += static_cast<std::size_t>(step)) {
        if (signs[i] == line_end) break;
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
    // A missing side counts as infinite, so the other decides. With gaps of 0.004 and 0.005
    // beside, one of 0.007 is even, as it is below 0.008, and one of 0.01 is not.
    const float beside = std::min(before.value_or(INFINITY), behind.value_or(INFINITY));
    return *gap < least_between_words * beside;
}

}  // namespace orvan::redact

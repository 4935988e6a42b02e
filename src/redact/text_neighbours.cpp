#include "text_neighbours.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>

#include "pdf/text/search/line_rects.h"

namespace orvan::redact {

namespace {

// Type of one text is of one size, or nearly.
bool is_like(float size, float other) {
    return size < 1.25F * other && other < 1.25F * size;
}

// How far two boxes of one line are apart, whichever way it runs.
float distance(const NormRect& one, const NormRect& other) {
    return std::max({other.x - one.x - one.width, one.x - other.x - other.width,
                     other.y - one.y - one.height, one.y - other.y - other.height});
}

}  // namespace

bool is_cjk(char32_t character) {
    if (character < 0x2E80) return false;
    const auto code = static_cast<UChar32>(character);
    return u_hasBinaryProperty(code, UCHAR_IDEOGRAPHIC) ||
           (character > 0x3000 && character <= 0x30FF) ||
           (character >= 0xFF00 && character <= 0xFF65);
}

bool stands_alone(std::u32string_view signs, std::size_t letter) {
    std::size_t next = letter + 1;
    while (next < signs.size() && signs[next] != without_flags(signs[next]))
        ++next;
    return (letter == 0 || is_gap(signs[letter - 1])) &&
           (next == signs.size() || is_gap(signs[next]));
}

TextNeighbours::TextNeighbours(const pdf::PageTextLayout& layout,
                               const std::vector<Spelling>& texts)
    : layout_(layout), texts_(texts) {
    for (std::size_t block = 0; block < layout_.size(); ++block) {
        tables_.push_back(pdf::build_character_table(layout_[block].runs));
        add_lines(block);
        for (std::size_t i = 0; i < texts_[block].codes.size(); ++i)
            if (is_cjk(texts_[block].codes[i])) characters_.push_back({block, i});
    }
}

void TextNeighbours::add_lines(std::size_t block) {
    const auto& [codes, sources] = texts_[block];
    const pdf::TextPlace& place = layout_[block].place;
    std::size_t line = 0, next = 0;  // of the block
    std::optional<std::size_t> known;
    for (std::size_t i = 0; i < codes.size(); ++i) {
        if (is_gap(codes[i])) continue;
        for (; next < sources[i]; ++next)
            line += tables_[block][next].code == U'\n';
        if (line >= place.lines.size()) return;
        if (known != line)
            lines_.push_back({{block, i},
                              i,
                              place.lines[line],
                              {place.direction, layout_[block].right_to_left}});
        known = line;
        lines_.back().end = i + 1;
    }
}

const TextNeighbours::Line* TextNeighbours::line_of(Spot spot) const {
    const auto line = std::ranges::find_if(lines_, [&](const Line& one) {
        return one.begin.block == spot.block && one.begin.sign <= spot.sign && spot.sign < one.end;
    });
    return line == lines_.end() ? nullptr : &*line;
}

std::optional<Spot> TextNeighbours::line_beside(Spot spot) const {
    const Line* line = line_of(spot);
    const Line* nearest = nullptr;
    for (const Line& other : lines_) {
        const bool is_beside =
            line && other.way == line->way && other.place.left > line->place.right &&
            pdf::are_on_one_line(line->place.baseline, other.place.baseline, line->place.size);
        if (is_beside && (!nearest || other.place.left < nearest->place.left)) nearest = &other;
    }
    return nearest ? std::optional(nearest->begin) : std::nullopt;
}

std::vector<Spot> TextNeighbours::lines_below(Spot spot) const {
    const Line* line = line_of(spot);
    if (!line) return {};
    const pdf::LinePlace& place = line->place;
    // The words of a line that is stretched to the edges of its column are lines of their own, and
    // the next one begins below the first of them.
    std::vector<float> row;
    for (const Line& other : lines_)
        if (other.way == line->way && other.place.left < place.left &&
            pdf::are_on_one_line(place.baseline, other.place.baseline, place.size))
            row.push_back(other.place.left);
    const auto begins_next = [&](const pdf::LinePlace& other) {
        return std::ranges::any_of(
            row, [&](float left) { return std::abs(left - other.left) < place.size / 4; });
    };
    const auto way_to = [&](const Line& other) {
        const bool is_below = other.way == line->way && is_like(other.place.size, place.size) &&
                              ((other.place.left < place.right && place.left < other.place.right) ||
                               begins_next(other.place));
        const float way = place.baseline - other.place.baseline;
        return is_below && way > place.size / 2 ? way : INFINITY;
    };
    float nearest = 2 * place.size;  // what is further away is another text
    for (const Line& other : lines_)
        nearest = std::min(nearest, way_to(other));
    std::vector<Spot> below;
    for (const Line& other : lines_)
        if (way_to(other) <= nearest + place.size / 4) below.push_back(other.begin);
    return below;
}

bool TextNeighbours::is_right_below(const Line& line, const Line& other) {
    const float way = line.place.baseline - other.place.baseline, size = line.place.size;
    return other.way == line.way && way > size / 2 && way < 2 * size &&
           other.place.left < line.place.right && line.place.left < other.place.right;
}

std::vector<Spot> TextNeighbours::next_columns(Spot spot) {
    const Line* line = line_of(spot);
    const auto is_below = [&](const Line& other) { return is_right_below(*line, other); };
    if (!line || std::ranges::any_of(lines_, is_below)) return {};
    if (!tops_) {
        tops_.emplace();
        std::ranges::copy_if(lines_, std::back_inserter(*tops_), [&](const Line& top) {
            return std::ranges::none_of(
                lines_, [&](const Line& other) { return is_right_below(other, top); });
        });
    }
    std::vector<Spot> next;
    for (const Line& top : *tops_)
        if (top.way == line->way && is_like(top.place.size, line->place.size) &&
            top.place.left > line->place.right && top.place.baseline > line->place.baseline)
            next.push_back(top.begin);
    return next;
}

const NormRect* TextNeighbours::box_of(Spot spot) const {
    return pdf::visible_box(tables_[spot.block][texts_[spot.block].sources[spot.sign]]);
}

std::optional<Spot> TextNeighbours::character_below(Spot spot) const {
    const NormRect* box = box_of(spot);
    if (!box) return std::nullopt;
    const auto way_left = [&](const NormRect& other) {
        return box->x + box->width / 2 - other.x - other.width / 2;
    };
    for (const Spot line : lines_below(spot)) {
        for (Spot below = line; below.sign < line_of(line)->end; ++below.sign) {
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
    const float beside = std::min(before.value_or(INFINITY), behind.value_or(INFINITY));
    return *gap < least_between_words * beside;
}

}  // namespace orvan::redact

#include "text_neighbours.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>
#include <map>

#include "pdf/text/letters/reading_direction.h"
#include "pdf/text/search/line_rects.h"

namespace orvan::redact {

namespace {

// Type of one text is of one size, or nearly.
bool is_like(float height, float other) {
    return height < 1.25F * other && other < 1.25F * height;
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
    for (const pdf::TextBlock& block : layout_)
        tables_.push_back(pdf::build_character_table(block.runs));
    find_quarters();
    find_height();
    for (std::size_t block = 0; block < layout_.size(); ++block) {
        add_lines(block);
        add_letters(block);
    }
}

// The page may be turned as well: the letters of its words show which way they run.
void TextNeighbours::find_quarters() {
    std::map<int, std::pair<float, float>> ways;
    for (std::size_t block = 0; block < layout_.size(); ++block) {
        auto& [right, down] = ways[layout_[block].place.direction];
        const NormRect* before = nullptr;
        for (const pdf::TextCharacter& character : tables_[block]) {
            const NormRect* box = pdf::visible_box(character);
            if (box && before) {
                const float sign = pdf::is_right_to_left(character.code) ? -1 : 1;
                right += sign * (box->x - before->x);
                down += sign * (box->y - before->y);
            }
            before = box;
        }
    }
    for (const auto& [direction, way] : ways) {
        const auto& [right, down] = way;
        const bool is_upright = std::abs(right) >= std::abs(down);
        const int quarter = is_upright ? (right >= 0 ? 0 : 2) : (down > 0 ? 1 : 3);
        quarters_.emplace_back(direction, quarter);
    }
}

TextNeighbours::Box TextNeighbours::turned(const NormRect& rect, int direction) const {
    const float left = rect.x, top = rect.y, right = rect.x + rect.width,
                bottom = rect.y + rect.height;
    const auto quarter = std::ranges::find(quarters_, direction, &std::pair<int, int>::first);
    switch (quarter == quarters_.end() ? 0 : quarter->second) {
        case 1:
            return {top, -right, bottom, -left};
        case 2:
            return {-right, -bottom, -left, -top};
        case 3:
            return {-bottom, left, -top, right};
        default:
            return {left, top, right, bottom};
    }
}

void TextNeighbours::find_height() {
    std::vector<float> heights;
    for (std::size_t block = 0; block < layout_.size(); ++block) {
        for (const pdf::TextCharacter& character : tables_[block]) {
            const float size = std::abs(layout_[block].runs[character.run].size);
            const NormRect* box = pdf::visible_box(character);
            if (!box || size <= 0) continue;
            const Box letter = turned(*box, layout_[block].place.direction);
            heights.push_back((letter.bottom - letter.top) / size);
        }
    }
    if (heights.empty()) return;
    // Nearly the highest: capitals, without what some fonts let stand out.
    const auto high = heights.begin() + static_cast<std::ptrdiff_t>(heights.size() * 9 / 10);
    std::ranges::nth_element(heights, high);
    height_ = *high;
}

std::optional<TextNeighbours::Letter> TextNeighbours::letter_at(Spot spot) const {
    const pdf::TextBlock& block = layout_[spot.block];
    const pdf::TextCharacter& character =
        tables_[spot.block][texts_[spot.block].sources[spot.sign]];
    const NormRect* box = pdf::visible_box(character);
    if (!box) return std::nullopt;
    const int direction = block.place.direction;
    return Letter{
        spot,      turned(*box, direction), height_ * std::abs(block.runs[character.run].size),
        direction, block.right_to_left,     false};
}

void TextNeighbours::add_lines(std::size_t block) {
    const std::u32string& signs = texts_[block].codes;
    bool begins = true;
    for (std::size_t i = 0; i < signs.size(); ++i) {
        if (signs[i] == line_end) {
            begins = true;
            continue;
        }
        const std::optional<Letter> letter =
            is_gap(signs[i]) ? std::nullopt : letter_at({block, i});
        if (!letter) continue;
        if (begins) {
            lines_.push_back({{block, i}, i + 1, *letter});
        } else {
            Line& line = lines_.back();
            line.end = i + 1;
            line.place.height = std::max(line.place.height, letter->height);
            Box& box = line.place.box;
            box = {std::min(box.left, letter->box.left), std::min(box.top, letter->box.top),
                   std::max(box.right, letter->box.right),
                   std::max(box.bottom, letter->box.bottom)};
        }
        begins = false;
    }
}

void TextNeighbours::add_letters(std::size_t block) {
    const std::u32string& signs = texts_[block].codes;
    for (std::size_t i = 0; i < signs.size(); ++i) {
        if (is_gap(signs[i])) continue;
        const bool is_alone = stands_alone(signs, i);
        if (!is_alone && !is_cjk(signs[i])) continue;
        if (std::optional<Letter> letter = letter_at({block, i})) {
            letter->is_alone = is_alone;
            letters_.push_back(*letter);
        }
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
    if (!line) return std::nullopt;
    const Letter& place = line->place;
    const auto distance = [&](const Line& other) {
        const Box &own = place.box, &box = other.place.box;
        const float way = place.runs_left ? own.left - box.right : box.left - own.right;
        const bool is_beside = other.place.direction == place.direction && way > 0 &&
                               std::abs(box.y() - own.y()) < place.height / 2;
        return is_beside ? way : INFINITY;
    };
    const auto nearest = std::ranges::min_element(lines_, {}, distance);
    return distance(*nearest) < INFINITY ? std::optional(nearest->begin) : std::nullopt;
}

std::vector<Spot> TextNeighbours::lines_below(Spot spot) const {
    const Line* line = line_of(spot);
    if (!line) return {};
    const Letter& place = line->place;
    // The words of a line that is stretched to the edges of its column are lines of their own, and
    // the next one begins below the first of them.
    std::vector<float> row;
    for (const Line& other : lines_)
        if (other.place.direction == place.direction && other.place.box.left < place.box.left &&
            std::abs(other.place.box.y() - place.box.y()) < place.height / 2)
            row.push_back(other.place.box.left);
    const auto begins_next = [&](const Box& box) {
        return std::ranges::any_of(
            row, [&](float left) { return std::abs(left - box.left) < place.height / 4; });
    };
    const auto distance = [&](const Line& other) {
        const Box& box = other.place.box;
        const bool is_below =
            other.place.direction == place.direction && is_like(other.place.height, place.height) &&
            ((box.left < place.box.right && place.box.left < box.right) || begins_next(box));
        const float way = other.place.box.y() - place.box.y();
        return is_below && way > place.height / 2 ? way : INFINITY;
    };
    float nearest = 2.5F * place.height;  // what is further away is another text
    for (const Line& other : lines_)
        nearest = std::min(nearest, distance(other));
    std::vector<Spot> below;
    for (const Line& other : lines_)
        if (distance(other) <= nearest + place.height / 4) below.push_back(other.begin);
    return below;
}

bool TextNeighbours::is_right_below(const Letter& line, const Letter& other) {
    const float way = other.box.y() - line.box.y();
    return other.direction == line.direction && way > line.height / 2 && way < 2.5F * line.height &&
           other.box.left < line.box.right && line.box.left < other.box.right;
}

std::vector<Spot> TextNeighbours::next_columns(Spot spot) {
    const Line* line = line_of(spot);
    const auto is_below = [&](const Line& other) {
        return is_right_below(line->place, other.place);
    };
    if (!line || std::ranges::any_of(lines_, is_below)) return {};
    if (!tops_) {
        tops_.emplace();
        for (const Line& top : lines_)
            if (std::ranges::none_of(lines_, [&](const Line& other) {
                    return is_right_below(other.place, top.place);
                }))
                tops_->push_back(top.place);
    }
    std::vector<Spot> next;
    for (const Letter& top : *tops_)
        if (top.direction == line->place.direction && is_like(top.height, line->place.height) &&
            top.box.left > line->place.box.right && top.box.y() < line->place.box.y())
            next.push_back(top.spot);
    return next;
}

std::optional<Spot> TextNeighbours::letter_beside(Spot spot) const {
    const std::optional<Letter> letter = letter_at(spot);
    if (!letter) return std::nullopt;
    const auto distance = [&](const Letter& other) {
        const float way =
            letter->runs_left ? letter->box.x() - other.box.x() : other.box.x() - letter->box.x();
        const bool is_beside = other.direction == letter->direction && way > 0 &&
                               std::abs(other.box.y() - letter->box.y()) < letter->height / 2;
        return is_beside ? way : INFINITY;
    };
    const Letter* nearest = nullptr;
    for (const Letter& other : letters_) {
        if (!other.is_alone || other.spot == spot || distance(other) == INFINITY) continue;
        if (!nearest || distance(other) < distance(*nearest)) nearest = &other;
    }
    if (!nearest) return std::nullopt;
    const bool is_next = std::ranges::none_of(lines_, [&](const Line& line) {
        return distance(line.place) < distance(*nearest) && line.end - line.begin.sign > 1;
    });
    return is_next ? std::optional(nearest->spot) : std::nullopt;
}

std::optional<Spot> TextNeighbours::letter_below(Spot spot) const {
    const std::optional<Letter> letter = letter_at(spot);
    if (!letter) return std::nullopt;
    const float height = letter->height;
    const auto is_like_it = [&](const Letter& other) {
        return other.direction == letter->direction && is_like(other.height, height);
    };
    // Characters of a column stand as closely as type can be set.
    const Letter* below = nullptr;
    const Letter* next_column = nullptr;
    for (const Letter& other : letters_) {
        if (!is_like_it(other)) continue;
        const float down = other.box.y() - letter->box.y();
        const float left = letter->box.x() - other.box.x();
        const float width = std::max(letter->box.width(), other.box.width());
        const bool is_in_column = std::abs(left) < width / 2;
        if (is_in_column && down > height / 3 && down < 2 * height) {
            if (!below || other.box.y() < below->box.y()) below = &other;
        } else if (!is_in_column && left > 0 && is_cjk(texts_[spot.block].codes[spot.sign])) {
            const bool is_nearer = !next_column ||
                                   other.box.x() > next_column->box.x() + width / 2 ||
                                   (other.box.x() > next_column->box.x() - width / 2 &&
                                    other.box.y() < next_column->box.y());
            if (is_nearer) next_column = &other;
        }
    }
    const Letter* next = below ? below : next_column;
    return next ? std::optional(next->spot) : std::nullopt;
}

std::optional<float> TextNeighbours::gap_beside(Spot spot, int step) const {
    constexpr float nothing = 5e-5F;  // of a page; places are rounded
    const std::u32string& signs = texts_[spot.block].codes;
    const std::vector<std::uint32_t>& sources = texts_[spot.block].sources;
    std::optional<Letter> letter = letter_at(spot);
    for (std::size_t i = spot.sign + static_cast<std::size_t>(step); letter && i < signs.size();
         i += static_cast<std::size_t>(step)) {
        if (signs[i] == line_end) break;
        if (signs[i] == blank || sources[i] == sources[letter->spot.sign]) continue;
        // Some signs are moved below the letter before.
        const std::optional<Letter> other = letter_at({spot.block, i});
        if (!other || !u_isalnum(static_cast<UChar32>(without_flags(signs[i])))) break;
        const float gap =
            std::max(other->box.left - letter->box.right, letter->box.left - other->box.right);
        if (std::abs(gap) > nothing) return gap;
        letter = other;  // parts of a ligature lie side by side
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

#include "parted_rows.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <span>
#include <string_view>
#include <unordered_map>
#include <unordered_set>

#include "letters.h"
#include "pdf/text/search/line_rects.h"

namespace orvan::edit {

namespace {

using pdfobj::TextElement;
using pdfobj::TextPart;

// Where the cells but the first begin, as parts of the way from the row's first letter to its last.
using Borders = std::vector<double>;

// Around its letters, on the displayed page.
std::optional<NormRect> place_of(const pdf::TextRun& run) {
    std::optional<NormRect> place;
    for (const pdf::TextCharacter& letter : pdf::build_character_table(std::span(&run, 1))) {
        if (const NormRect* box = pdf::visible_box(letter))
            place = place ? pdf::united(*place, *box) : *box;
    }
    return place;
}

// Of the cells' places, in the order in which they stand.
Borders borders_of(const std::vector<NormRect>& cells) {
    const NormRect &first = cells.front(), &last = cells.back();
    const bool is_upright = std::abs(last.x - first.x) > std::abs(last.y - first.y);
    const bool runs_back = is_upright ? last.x < first.x : last.y < first.y;
    const auto extent_of = [&](const NormRect& cell) {
        const float low = is_upright ? cell.x : cell.y;
        const float high = low + (is_upright ? cell.width : cell.height);
        return runs_back ? std::pair(-high, -low) : std::pair(low, high);
    };
    const float begin = extent_of(first).first;
    const float length = extent_of(last).second - begin;
    Borders borders;
    for (std::size_t i = 1; i < cells.size(); ++i) {
        const float middle = (extent_of(cells[i - 1]).second + extent_of(cells[i]).first) / 2;
        borders.push_back((middle - begin) / length);
    }
    return borders;
}

struct PlacedLetter {
    std::size_t element = 0;
    double begin = 0;  // the way that the text runs
    double end = 0;
};

std::vector<PlacedLetter> place_letters(const std::vector<TextElement>& elements,
                                        const pdfobj::GraphicsState& state) {
    const double way = state.font_size * state.scale < 0 ? -1 : 1;
    std::vector<PlacedLetter> letters;
    double x = 0;
    for (std::size_t i = 0; i < elements.size(); ++i) {
        const double begin = x;
        x += way * advance_of(elements[i], state);
        if (elements[i].is_letter && !is_blank(elements[i], *state.font))
            letters.push_back({i, std::min(begin, x), std::max(begin, x)});
    }
    return letters;
}

// As they are shown, with the ids that they are read with. None when nobody can tell.
std::vector<TextPart> cells_of(const pdfobj::PaintedText& text, std::uint64_t id,
                               const Borders& borders) {
    const pdfobj::GraphicsState& state = *text.state;
    if (!state.font->is_known()) return {};
    const std::vector<TextElement> elements = text_elements(text.operand, *state.font);
    const std::vector<PlacedLetter> letters = place_letters(elements, state);
    if (letters.empty()) return {};
    const double left = std::ranges::min(letters, {}, &PlacedLetter::begin).begin;
    const double right = std::ranges::max(letters, {}, &PlacedLetter::end).end;
    const auto cell_of = [&](const PlacedLetter& letter) {
        const double middle = ((letter.begin + letter.end) / 2 - left) / (right - left);
        return static_cast<std::size_t>(std::ranges::upper_bound(borders, middle) -
                                        borders.begin());
    };
    std::vector<TextPart> cells;
    double start = 0;
    for (std::size_t i = 0, next = 0; i < letters.size(); i = next) {
        const std::size_t cell = cell_of(letters[i]);
        for (next = i + 1; next < letters.size() && cell_of(letters[next]) == cell;)
            ++next;
        const std::size_t begin = i == 0 ? 0 : letters[i].element;
        const std::size_t end = next == letters.size() ? elements.size() : letters[next].element;
        TextPart& part = cells.emplace_back();
        part.elements.assign(elements.begin() + begin, elements.begin() + end);
        part.start = start;
        start += advance_of(part.elements, state);
        if (next < letters.size()) part.elements.resize(letters[next - 1].element + 1 - begin);
        if (cell > 0) part.new_id = id + cell * pdf::next_cell_id;
    }
    return cells.size() == borders.size() + 1 ? cells : std::vector<TextPart>();
}

}  // namespace

void part_rows(const pdf::PageTextLayout& read, pdfobj::PagePainting& painting,
               std::vector<std::uint64_t>& ids) {
    const std::unordered_set<std::uint64_t> drawn(ids.begin(), ids.end());
    std::unordered_set<std::uint64_t> rows;  // the ids of their texts
    for (const pdf::TextBlock& block : read) {
        for (const std::uint64_t id : block.object_ids) {
            if (id >= pdf::next_cell_id && !drawn.contains(id)) rows.insert(id % pdf::next_cell_id);
        }
    }
    if (rows.empty()) return;
    std::unordered_map<std::uint64_t, NormRect> cells;
    for (const pdf::TextBlock& block : read) {
        for (std::size_t i = 0; i < block.runs.size(); ++i) {
            if (!rows.contains(block.object_ids[i] % pdf::next_cell_id)) continue;
            if (const auto place = place_of(block.runs[i]))
                cells.emplace(block.object_ids[i], *place);
        }
    }
    // Who reads the page passes over texts that draw the same once more.
    std::unordered_map<std::string_view, Borders> operands;
    for (std::size_t i = 0; i < ids.size(); ++i) {
        if (!rows.contains(ids[i])) continue;
        std::vector<NormRect> row;
        for (auto cell = cells.find(ids[i]); cell != cells.end();
             cell = cells.find(cell->first + pdf::next_cell_id))
            row.push_back(cell->second);
        if (row.size() > 1) operands.emplace(painting.texts[i].operand, borders_of(row));
    }
    for (std::size_t i = ids.size(); i-- > 0;) {
        const auto borders = operands.find(painting.texts[i].operand);
        if (borders == operands.end() || ids[i] >= pdf::next_cell_id) continue;
        const std::uint64_t id = ids[i];
        const std::vector<TextPart> parts = cells_of(painting.texts[i], id, borders->second);
        if (parts.empty()) continue;
        part_text(painting, i, parts);
        const auto place = ids.erase(ids.begin() + i);
        std::vector<std::uint64_t> own;
        for (const TextPart& cell : parts)
            own.push_back(cell.new_id.value_or(id));
        ids.insert(place, own.begin(), own.end());
    }
}

}  // namespace orvan::edit

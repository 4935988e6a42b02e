#include "parted_rows.h"

#include <algorithm>
#include <functional>
#include <string_view>
#include <unordered_map>
#include <unordered_set>

#include "letters.h"

namespace orvan::edit {

namespace {

using pdfobj::TextElement;
using pdfobj::TextPart;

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

// Where the cells but the first begin: behind the widest gaps.
std::vector<double> begins_of_cells(std::vector<PlacedLetter> letters, std::size_t count) {
    std::ranges::sort(letters, {}, &PlacedLetter::begin);
    std::vector<std::pair<double, double>> gaps;
    double reach = letters.front().end;
    for (const PlacedLetter& letter : letters) {
        gaps.emplace_back(letter.begin - reach, letter.begin);
        reach = std::max(reach, letter.end);
    }
    std::ranges::sort(gaps, std::greater());
    std::vector<double> begins;
    for (std::size_t i = 0; i + 1 < count; ++i)
        begins.push_back(gaps[i].second);
    std::ranges::sort(begins);
    return begins;
}

// As they are shown, with the ids that they are read with. None when nobody can tell.
std::vector<TextPart> cells_of(const pdfobj::PaintedText& text, std::uint64_t id,
                               std::size_t count) {
    const pdfobj::GraphicsState& state = *text.state;
    if (!state.font->is_known()) return {};
    const std::vector<TextElement> elements = text_elements(text.operand, *state.font);
    const std::vector<PlacedLetter> letters = place_letters(elements, state);
    if (letters.size() < count) return {};
    const std::vector<double> begins = begins_of_cells(letters, count);
    const auto cell_of = [&](const PlacedLetter& letter) {
        return static_cast<std::size_t>(std::ranges::upper_bound(begins, letter.begin) -
                                        begins.begin());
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
        part.elements.assign(elements.begin() + static_cast<std::ptrdiff_t>(begin),
                             elements.begin() + static_cast<std::ptrdiff_t>(end));
        part.start = start;
        start += advance_of(part.elements, state);
        if (next < letters.size()) part.elements.resize(letters[next - 1].element + 1 - begin);
        if (cell > 0) part.new_id = id + cell * pdf::next_cell_id;
    }
    return cells.size() == count ? cells : std::vector<TextPart>();
}

}  // namespace

void part_rows(const pdf::PageTextLayout& read, pdfobj::PagePainting& painting,
               std::vector<std::uint64_t>& ids) {
    const std::unordered_set<std::uint64_t> drawn(ids.begin(), ids.end());
    std::unordered_map<std::uint64_t, std::size_t> counts;  // of cells, by the text's id
    for (const pdf::TextBlock& block : read) {
        for (const std::uint64_t id : block.object_ids) {
            if (drawn.contains(id)) continue;
            std::size_t& count = counts[id % pdf::next_cell_id];
            count = std::max<std::size_t>(count, 1 + id / pdf::next_cell_id);
        }
    }
    if (counts.empty()) return;
    // Who reads the page passes over texts that draw the same once more.
    std::unordered_map<std::string_view, std::size_t> operands;
    for (std::size_t i = 0; i < ids.size(); ++i) {
        if (const auto count = counts.find(ids[i]); count != counts.end())
            operands.emplace(painting.texts[i].operand, count->second);
    }
    for (std::size_t i = ids.size(); i-- > 0;) {
        const auto count = operands.find(painting.texts[i].operand);
        if (count == operands.end() || ids[i] >= pdf::next_cell_id) continue;
        const std::uint64_t id = ids[i];
        const std::vector<TextPart> cells = cells_of(painting.texts[i], id, count->second);
        if (cells.empty()) continue;
        part_text(painting, i, cells);
        const auto place = ids.erase(ids.begin() + static_cast<std::ptrdiff_t>(i));
        std::vector<std::uint64_t> own;
        for (const TextPart& cell : cells)
            own.push_back(cell.new_id.value_or(id));
        ids.insert(place, own.begin(), own.end());
    }
}

}  // namespace orvan::edit

#include "parted_rows.h"

#include <algorithm>
#include <string_view>
#include <unordered_map>
#include <unordered_set>

#include "edited_page.h"
#include "letters.h"

namespace orvan::edit {

namespace {

using pdfobj::TextElement;
using pdfobj::TextPart;

// How many letters each cell of a row has, in the order in which they are drawn.
using LetterCounts = std::vector<std::size_t>;

std::size_t count_letters(std::u32string_view text) {
    return text.size() - std::ranges::count_if(text, [](char32_t c) { return is_blank(c); });
}

// As they are shown, with the ids that they are read with. None when nobody can tell.
std::vector<TextPart> cells_of(const pdfobj::PaintedText& text, std::uint64_t id,
                               const LetterCounts& counts) {
    const pdfobj::GraphicsState& state = *text.state;
    std::vector<TextPart> cells(1);
    std::size_t lacking = counts[0];  // letters of the present cell
    std::size_t end = 0;              // behind its last one: blanks between cells belong to none
    double x = 0;
    for (const TextElement& element : text_elements(text.operand, *state.font)) {
        if (element.is_letter && !is_blank(element, *state.font)) {
            if (lacking == 0 && cells.size() == counts.size()) return {};
            if (lacking == 0) {
                cells.back().elements.resize(end);
                lacking = counts[cells.size()];
                cells.push_back({{}, x, id + cells.size() * pdf::next_cell_id});
            }
            const std::u32string letters = pdfobj::spelled_out(state.font->text(element.code));
            lacking -= std::clamp<std::size_t>(count_letters(letters), 1, lacking);
            end = cells.back().elements.size() + 1;
        }
        cells.back().elements.push_back(element);
        x += advance_of(element, state);
    }
    return lacking == 0 && cells.size() == counts.size() ? cells : std::vector<TextPart>();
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
    std::unordered_map<std::uint64_t, std::size_t> cells;  // how many letters each text has
    for (const pdf::TextBlock& block : read) {
        for (std::size_t i = 0; i < block.runs.size(); ++i) {
            if (!block.runs[i].text.empty())
                cells.emplace(block.object_ids[i],
                              count_letters(split_joint(block.runs[i]).second));
        }
    }
    std::unordered_map<std::string_view, std::uint64_t> operands;
    for (std::size_t i = 0; i < ids.size(); ++i) {
        if (rows.contains(ids[i])) operands.emplace(painting.texts[i].operand, ids[i]);
    }
    for (std::size_t i = ids.size(); i-- > 0;) {
        const auto alike = operands.find(painting.texts[i].operand);
        if (alike == operands.end() || ids[i] >= pdf::next_cell_id) continue;
        const std::uint64_t id = ids[i];
        // Who reads the page passes over texts that draw the same once more.
        LetterCounts counts;
        for (auto cell = cells.find(cells.contains(id) ? id : alike->second); cell != cells.end();
             cell = cells.find(cell->first + pdf::next_cell_id))
            counts.push_back(cell->second);
        if (counts.size() < 2) continue;
        const std::vector<TextPart> parts = cells_of(painting.texts[i], id, counts);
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

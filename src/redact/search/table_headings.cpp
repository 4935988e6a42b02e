/*
 * Finds the words that head a text in a table, going over the page once and keeping the nearest
 * fitting cell above the text and the nearest on its left. Cells with digits or long texts count
 * as values, not as headings. Values of the same column are remembered by row and tell afterwards
 * whether the heading above stands over values.
 */
#include "table_headings.h"

#include <algorithm>
#include <cstdint>
#include <optional>
#include <utility>
#include <vector>

namespace orvan::redact {

TableHeadings headings_of(const pdf::PageTextLayout& page, const pdf::TextBlock& text) {
    if (!text.place.in_table) return {};
    const auto& [rows, columns] = *text.place.in_table;
    struct {
        std::string words;
        std::uint32_t place = 0;
    } above, left;
    std::vector<std::uint32_t> values;  // the rows of others in the column
    for (const pdf::TextBlock& other : page) {
        const std::optional<pdf::TableCell>& cell = other.place.in_table;
        if (!cell) continue;
        const bool is_above = cell->columns.meets(columns) && cell->rows.last < rows.first;
        const bool is_left = cell->rows.meets(rows) && cell->columns.last < columns.first;
        const bool is_beneath = cell->columns.meets(columns) && cell->rows.first > rows.last;
        if (!is_above && !is_left && !is_beneath) continue;
        std::string words;
        for (const pdf::TextRun& run : other.runs)
            words += run.text;
        constexpr std::size_t longest = 60;  // others are texts of their own
        const bool is_value =
            words.find_first_of("0123456789") != words.npos || words.size() > longest;
        if (is_value && !is_left) values.push_back(cell->rows.last);
        if (is_beneath) continue;
        auto& nearest = is_above ? above : left;
        const std::uint32_t place = (is_above ? cell->rows : cell->columns).last;
        // At an equal distance the later block wins. With words in rows 0 and 2 above a text in
        // row 5, those in row 2 stay, whichever come first.
        if (!is_value && (nearest.words.empty() || place >= nearest.place))
            nearest = {std::move(words), place};
    }
    // This waits for the end of the page, as later blocks can still move the heading's row.
    const bool heads_list =
        std::ranges::any_of(values, [&](std::uint32_t row) { return row > above.place; });
    return {above.words, left.words, heads_list};
}

}  // namespace orvan::redact

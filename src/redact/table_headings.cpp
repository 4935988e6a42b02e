/*
 * Looks for the headings of a table cell among the other cells of its page: those above that share
 * a column with it, and those on its left that share a row. Texts with a digit or of more than 60
 * bytes count as values and are passed over.
 */
#include "table_headings.h"

#include <cstdint>
#include <optional>
#include <utility>

namespace orvan::redact {

std::vector<std::string> headings_of(const pdf::PageTextLayout& page, const pdf::TextBlock& text) {
    if (!text.place.in_table) return {};
    const auto& [rows, columns] = *text.place.in_table;
    struct {
        std::string words;
        std::uint32_t place = 0;
    } above, left;
    for (const pdf::TextBlock& other : page) {
        const std::optional<pdf::TableCell>& cell = other.place.in_table;
        if (!cell) continue;
        const bool is_above = cell->columns.meets(columns) && cell->rows.last < rows.first;
        const bool is_left = cell->rows.meets(rows) && cell->columns.last < columns.first;
        if (!is_above && !is_left) continue;
        std::string words;
        for (const pdf::TextRun& run : other.runs)
            words += run.text;
        constexpr std::size_t longest = 60;  // others are texts of their own
        const bool is_value =
            words.find_first_of("0123456789") != words.npos || words.size() > longest;
        auto& nearest = is_above ? above : left;
        // The greater, the nearer: for a cell in row 5, one that ends in row 3 beats one that ends
        // in row 1. Of equals, the later on the page wins.
        const std::uint32_t place = (is_above ? cell->rows : cell->columns).last;
        if (!is_value && (nearest.words.empty() || place >= nearest.place))
            nearest = {std::move(words), place};
    }
    return {left.words, above.words};
}

}  // namespace orvan::redact

#include "broken_addresses.h"

#include <unicode/uchar.h>

#include <string>

#include "pdf/text/letters/folding.h"

namespace orvan::redact {

namespace {

bool is_sign(char32_t c) {
    return !u_isalnum(static_cast<UChar32>(c));
}

// Not even a letter more had room there.
bool is_full(const pdf::TextPlace& place, const pdf::LinePlace& line) {
    return place.column_right - line.right < line.size;
}

}  // namespace

bool breaks_address(const pdf::TextBlock& block, const pdf::CharacterTable& table, std::size_t gap,
                    std::size_t line) {
    std::u32string begun, rest;
    std::size_t first = gap, next = gap;
    while (first > 0 && !pdf::is_white_space(table[first - 1].code))
        begun.insert(0, 1, table[--first].code);
    for (; next < table.size() && pdf::is_white_space(table[next].code); ++next)
        if (table[next].code != U'\n') return false;  // a word ends there
    for (; next < table.size() && !pdf::is_white_space(table[next].code); ++next)
        rest += table[next].code;
    if (begun.empty() || rest.empty()) return false;
    const bool are_two = begun.find(U'@') != begun.npos && rest.find(U'@') != rest.npos;
    if (are_two || rest.starts_with(U"www.")) return false;

    if (line >= block.place.lines.size()) return true;  // nobody knows how it is set
    const pdf::LinePlace& place = block.place.lines[line];
    const bool begins_line = first == 0 || table[first - 1].code == U'\n';
    if (begins_line) return pdf::is_hyphen(begun.back()) || is_full(block.place, place);
    return place.flows_on && (is_sign(begun.back()) || is_sign(rest.front()));
}

}  // namespace orvan::redact

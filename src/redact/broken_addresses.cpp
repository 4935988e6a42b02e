/*
 * Decides whether the text before a line's end and the text after it are two halves of one
 * address. breaks_address gathers the run of characters without blanks on either side of the gap
 * and asks the tests by text first: is_unfinished can settle it for a break, then is_whole against
 * one. Only what both leave open is decided by the layout, from the room left in the line and the
 * signs at the break.
 */
#include "broken_addresses.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <iterator>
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

// "ana@", "ana.kos@mail": the next line can only go on with it, here or with "@" and ".rs".
bool is_unfinished(std::u32string_view begun, std::u32string_view rest) {
    if (rest.front() == U'@' || rest.front() == U'.') return true;
    const std::size_t sign = begun.find(U'@');
    // "@kos" has nothing before its sign, so other tests decide; "ana@kos." ends with its point
    // and is unfinished.
    if (sign == begun.npos || sign == 0) return false;
    const std::size_t point = begun.find(U'.', sign);
    return point == begun.npos || point + 1 == begun.size();
}

// "ana@kos.rs", with a word below it that is no part of an address.
bool is_whole(std::u32string_view begun, std::u32string_view rest) {
    const bool begins_sentence = u_isupper(static_cast<UChar32>(rest.front()));
    if (begun.ends_with(U'.') && begins_sentence) begun.remove_suffix(1);
    static constexpr std::u32string_view known[] = {U"com", U"org", U"net",
                                                    U"edu", U"gov", U"info"};
    const auto is_known = [](std::u32string_view domain) {
        return std::ranges::find(known, domain) != std::end(known);
    };
    const std::size_t point = begun.rfind(U'.');
    const std::size_t next_point = std::min(rest.find(U'.'), rest.size());
    // Without an "@", find gives npos, which is never below `point`. A point within `rest`, as in
    // "kos.rs", may belong to more of the address.
    if (begun.find(U'@') >= point || next_point + 1 < rest.size()) return false;
    const std::u32string domain(begun.substr(point + 1));
    const bool is_country = domain.size() == 2 && u_isalpha(static_cast<UChar32>(domain[1]));
    return (is_country || is_known(domain)) &&
           !is_known(domain + std::u32string(rest.substr(0, next_point)));
}

}  // namespace

bool breaks_address(const pdf::PageTextLayout& page, const ReadText& reading, std::size_t gap) {
    const std::u32string& codes = reading.codes;
    std::u32string begun, rest;
    std::size_t first = gap, next = gap;
    while (first > 0 && !pdf::is_white_space(codes[first - 1]))
        begun.insert(0, 1, codes[--first]);
    while (next < codes.size() && pdf::is_white_space(codes[next]))
        ++next;
    for (; next < codes.size() && !pdf::is_white_space(codes[next]); ++next)
        rest += codes[next];
    if (begun.empty() || rest.empty()) return false;
    const bool are_two = begun.find(U'@') != begun.npos && rest.find(U'@') != rest.npos;
    if (are_two || rest.starts_with(U"www.")) return false;
    if (is_unfinished(begun, rest)) return true;
    if (is_whole(begun, rest)) return false;

    // `begun` is not empty here, so `gap` is at least 1 and its last character has a source.
    const auto [block, character, line] = reading.sources[gap - 1];
    const pdf::TextPlace& place = page[block].place;
    if (line >= place.lines.size()) return true;  // nobody knows how it is set
    const bool begins_line =
        first == 0 || std::u32string_view(U"\n\v\f").find(codes[first - 1]) != codes.npos;
    if (begins_line) return pdf::is_hyphen(begun.back()) || is_full(place, place.lines[line]);
    // Other words stand before the address in its line, so the room left says nothing and a sign
    // has to be at the break.
    return place.lines[line].flows_on && (is_sign(begun.back()) || is_sign(rest.front()));
}

}  // namespace orvan::redact

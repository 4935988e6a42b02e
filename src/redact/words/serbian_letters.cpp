/*
 * Finds the Latin spelling of one small Cyrillic letter through two parallel tables: its place in
 * the first is the index in the second, as with "љ" at 13 and "lj".
 */
#include "serbian_letters.h"

#include <iterator>

namespace orvan::redact {

std::u32string_view latin_letters(char32_t cyrillic) {
    constexpr std::u32string_view alphabet = U"абвгдђежзијклљмнњопрстћуфхцчџш";
    constexpr std::u32string_view latin[] = {
        U"a", U"b",  U"v", U"g", U"d", U"đ", U"e", U"z", U"z", U"i", U"j", U"k", U"l", U"lj", U"m",
        U"n", U"nj", U"o", U"p", U"r", U"s", U"t", U"c", U"u", U"f", U"h", U"c", U"c", U"dz", U"s"};
    static_assert(std::size(latin) == alphabet.size());
    // The Cyrillic block begins at U+0400, so lower codes skip the search.
    const std::size_t place = cyrillic < 0x400 ? alphabet.npos : alphabet.find(cyrillic);
    return place == alphabet.npos ? std::u32string_view() : latin[place];
}

}  // namespace orvan::redact

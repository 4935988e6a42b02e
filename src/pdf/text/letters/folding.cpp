/*
 * Turns text into the form in which searching compares it, and keeps for each code the index of
 * the character it came from. fold_text walks the text once: it settles white space, hyphens at
 * line ends and invisible characters itself and hands the rest to a Folder. That one answers ASCII
 * directly; for other characters it calls fold or fold_into_latin at the first meeting and its map
 * afterwards. The maps live as long as their thread, so later calls profit from earlier ones.
 */
#include "folding.h"

#include <unicode/normalizer2.h>
#include <unicode/uchar.h>
#include <unicode/unistr.h>

#include <algorithm>
#include <stdexcept>

#include "base/text_order.h"

namespace orvan::pdf {

namespace {

constexpr char32_t arabic_stroke = 0x640;  // makes words longer

// Joiners and marks of direction, which some programs write into words: of no meaning for a reader.
bool is_invisible(char32_t c) {
    return c == arabic_stroke ||
           (c >= 0x80 &&
            u_hasBinaryProperty(static_cast<UChar32>(c), UCHAR_DEFAULT_IGNORABLE_CODE_POINT));
}

// NFKD takes ligatures and accented letters apart: "ﬁ" gives f and i, é gives e and a mark, which
// is dropped. common_sign has to come after this, as its table holds bare letters. A character
// that is nothing but a mark gives an empty text.
std::u32string fold(char32_t character, bool match_case) {
    UErrorCode status = U_ZERO_ERROR;
    const icu::Normalizer2* decomposition = icu::Normalizer2::getNFKDInstance(status);
    if (U_FAILURE(status)) throw std::runtime_error("Unicode tables could not be read");
    const icu::UnicodeString parts =
        decomposition->normalize(icu::UnicodeString(static_cast<UChar32>(character)), status);
    std::u32string folded;
    for (std::int32_t i = 0; i < parts.length(); i = parts.moveIndex32(i, 1)) {
        const char32_t sign = common_sign(static_cast<char32_t>(parts.char32At(i)));
        const auto small = static_cast<char32_t>(u_tolower(static_cast<UChar32>(sign)));
        if (!is_mark(sign)) folded += match_case ? sign : small;
    }
    return folded;
}

// The small form is looked up, then the capital is restored on the first letter only: with
// match_case, Љ becomes љ, then "lj", then "Lj". Both ђ and đ end as d, since decomposing leaves
// the stroke of đ in place.
std::u32string fold_into_latin(char32_t character, bool match_case) {
    std::u32string folded;
    for (const char32_t letter : fold(character, match_case)) {
        const auto small = static_cast<char32_t>(u_tolower(static_cast<UChar32>(letter)));
        std::u32string latin(latin_letters(small));
        if (latin.empty()) latin = small;
        std::ranges::replace(latin, U'đ', U'd');
        if (letter != small)
            latin[0] = static_cast<char32_t>(u_toupper(static_cast<UChar32>(latin[0])));
        folded += latin;
    }
    return folded;
}

// The index must follow the order of the array: Scripts::Any with match_case gives 2 + 1 = 3. Each
// thread has its own set, which needs no lock as long as the reference stays in that thread.
Folder& folder(bool match_case, Scripts scripts) {
    thread_local Folder folders[] = {
        {fold, false}, {fold, true}, {fold_into_latin, false}, {fold_into_latin, true}};
    return folders[(scripts == Scripts::Any ? 2 : 0) + (match_case ? 1 : 0)];
}

// A hyphen behind a letter whose line ends, with another line to follow. Dashes do not break words.
bool is_at_line_end(std::u32string_view text, std::size_t i) {
    if (!is_hyphen(text[i]) || i == 0 || !u_isUAlphabetic(static_cast<UChar32>(text[i - 1])))
        return false;
    bool line_ends = false;
    for (++i; i < text.size() && is_white_space(text[i]); ++i)
        line_ends = line_ends || text[i] == U'\n';
    return line_ends && i < text.size();
}

// A blank between two Korean words stays, as both sides agree; one between a Korean and a Latin
// word is dropped.
bool is_mere_spacing(char32_t before, char32_t next) {
    return is_without_blanks(before) || is_without_blanks(next) ||
           is_korean(before) != is_korean(next);
}

}  // namespace

char32_t common_sign(char32_t c) {
    if (c < 0x80) return c;
    const auto code = static_cast<UChar32>(c);
    if (u_hasBinaryProperty(code, UCHAR_DASH)) return U'-';
    if (u_isdigit(code)) return U'0' + static_cast<char32_t>(u_charDigitValue(code));
    // The letters pair up by position, so both strings must keep the same length: U+06A9 at place
    // 0 becomes U+0643.
    constexpr std::u32string_view own = U"\u06A9\u06AA\u06BE\u06C1\u06D5\u0649\u06CC";
    constexpr std::u32string_view common = U"\u0643\u0643\u0647\u0647\u0647\u064A\u064A";
    const std::size_t letter = own.find(c);
    return letter == own.npos ? c : common[letter];
}

std::u32string_view latin_letters(char32_t cyrillic) {
    constexpr std::u32string_view alphabet = U"абвгдђежзијклљмнњопрстћуфхцчџш";
    constexpr std::u32string_view latin[] = {
        U"a", U"b",  U"v", U"g", U"d", U"đ", U"e", U"z", U"z", U"i", U"j", U"k", U"l", U"lj", U"m",
        U"n", U"nj", U"o", U"p", U"r", U"s", U"t", U"c", U"u", U"f", U"h", U"c", U"c", U"dz", U"s"};
    static_assert(std::size(latin) == alphabet.size());
    const std::size_t place = cyrillic < 0x400 ? alphabet.npos : alphabet.find(cyrillic);
    return place == alphabet.npos ? std::u32string_view() : latin[place];
}

bool is_korean(char32_t c) {
    return (c >= 0xAC00 && c <= 0xD7A3) || (c >= 0x1100 && c <= 0x11FF);
}

bool is_white_space(char32_t character) {
    return u_isUWhiteSpace(static_cast<UChar32>(character)) != 0;
}

bool is_hyphen(char32_t c) {
    return c == '-' || c == 0xAD || c == 0x2010;
}

bool is_without_blanks(char32_t c) {
    const auto code = static_cast<UChar32>(c);
    if (c < 0x2E80) return false;
    return u_hasBinaryProperty(code, UCHAR_IDEOGRAPHIC) || (c >= 0x3040 && c <= 0x30FF) ||
           (c > 0x3000 && c <= 0x303F) || (c >= 0xFF00 && c <= 0xFF65);
}

void Folder::append(FoldedText& text, char32_t character, std::uint32_t source) {
    if (character < 0x80) {
        const bool is_capital = character >= U'A' && character <= U'Z';
        text.add(is_capital && !match_case_ ? character + 32 : character, source);
        return;
    }
    const auto [known, is_new] = known_.try_emplace(character);
    if (is_new) known->second = fold_(character, match_case_);
    for (const char32_t code : known->second)
        text.add(code, source);
}

FoldedText fold_text(std::u32string_view text, bool match_case, Lines lines, Scripts scripts) {
    Folder& letters = folder(match_case, scripts);
    FoldedText folded;
    folded.codes.reserve(text.size());
    folded.sources.reserve(text.size());
    for (std::size_t i = 0; i < text.size(); ++i) {
        const auto source = static_cast<std::uint32_t>(i);
        if (is_white_space(text[i])) {
            std::size_t next = i + 1;
            while (next < text.size() && is_white_space(text[next]))
                ++next;
            const bool is_spacing =
                i > 0 && next < text.size() && is_mere_spacing(text[i - 1], text[next]);
            if (!is_spacing) folded.add(U' ', source);
            // The loop's own step then lands on `next`. The run has given one blank at most, with
            // its first character as the source.
            i = next - 1;
        } else if (lines == Lines::OfAPage && is_at_line_end(text, i)) {
            // This case must come before is_invisible: a soft hyphen (U+00AD) is ignorable and
            // would vanish even where it breaks a word.
            folded.add(line_end_hyphen, source);
        } else if (!is_invisible(text[i])) {
            letters.append(folded, text[i], source);
            // "Djurdjica" is Đurđica.
            if (scripts == Scripts::Any &&
                (folded.codes.ends_with(U"dj") || folded.codes.ends_with(U"Dj"))) {
                // The j goes and the d stays, since đ is folded to d as well: both spellings give
                // "Durdica" with match_case. Codes and sources must shrink together.
                folded.codes.pop_back();
                folded.sources.pop_back();
            }
        }
    }
    return folded;
}

}  // namespace orvan::pdf

/*
 * Turns characters into the signs by which texts and queries are compared. A character is replaced
 * by its typed form, decomposed, and stripped of its marks; flags in the bits above the Unicode
 * range say that a sign may be missing, continues a letter or belongs to a footnote's mark.
 * Blocks, single characters and queries go through add_letter(), so the two sides of a comparison
 * follow the same rules. The folders and the buffer behind spelled() exist once per thread.
 */
#include "spelling.h"

#include <unicode/normalizer2.h>
#include <unicode/uchar.h>
#include <unicode/unistr.h>

#include <algorithm>
#include <cmath>
#include <iterator>
#include <stdexcept>

#include "base/unicode.h"

namespace orvan::redact {

namespace {

using pdf::is_white_space;

// Joiners, marks of direction, and the strokes that lengthen Arabic words.
bool is_without_meaning(char32_t c) {
    return (c >= 0x200B && c <= 0x200F) || (c >= 0x202A && c <= 0x202E) ||
           (c >= 0x2060 && c <= 0x2069) || c == 0xFEFF || c == 0x640;
}

// Keyboards have few of the signs that are printed.
char32_t typed_sign(char32_t c) {
    constexpr std::u32string_view apostrophes =
        U"\u00B4\u02B9\u02BB\u02BC\u2018\u2019\u201B\u2032`";
    constexpr std::u32string_view quotes = U"\u00AB\u00BB\u201C\u201D\u201E\u201F\u2033";
    if (apostrophes.find(c) != apostrophes.npos) return U'\'';
    if (quotes.find(c) != quotes.npos) return U'"';
    return pdf::common_sign(c);
}

// Letters that are no others with an accent, as they are typed where the keyboard lacks them.
struct TypedLetter {
    char32_t letter;
    std::u32string_view typed;
    char32_t or_with = 0;
};
// The decomposition leaves these letters whole, so dropping marks does not reach them. They are
// looked up in small letters.
constexpr TypedLetter typed_letters[] = {
    {U'đ', U"d", U'j'}, {U'ð', U"d", U'j'},  // it looks the same
    {U'ł', U"l"},       {U'ø', U"o", U'e'}, {U'æ', U"ae"}, {U'œ', U"oe"},
    {U'ß', U"ss"},      {U'þ', U"th"},      {U'ħ', U"h"},  {U'ŧ', U"t"},
    {U'ı', U"i"},       {U'ŋ', U"n"},       {U'ς', U"σ"}};

// Takes one code point of a decomposed character. "ü" arrives as "u" and a diaeresis and becomes
// "u" with an "e" that may be missing; marks other than diaeresis and ring add nothing.
void spell_letter(std::u32string& signs, char32_t letter, bool match_case) {
    constexpr char32_t diaeresis = 0x308, ring = 0x30A;
    const auto code = static_cast<UChar32>(letter);
    if (letter == diaeresis) {
        signs += U'e' | may_miss;
    } else if (letter == ring) {
        signs += U'a' | may_miss;
    } else if ((U_GET_GC_MASK(code) & U_GC_M_MASK) == 0) {
        const auto small = static_cast<char32_t>(u_tolower(code));
        std::u32string_view typed = pdf::latin_letters(small);
        // A Cyrillic letter can need both tables: "ђ" is "đ" in Latin, which is then found here
        // and becomes "d" with a "j" that may be missing.
        const auto known = std::ranges::find(typed_letters, typed.empty() ? small : typed.front(),
                                             &TypedLetter::letter);
        const bool is_known = known != std::end(typed_letters);
        if (is_known) typed = known->typed;
        if (typed.empty()) {
            signs += match_case ? letter : small;
            return;
        }
        // The first sign stays without a flag, and the further ones are tied to it. With case, the
        // first alone becomes a capital: "Æ" is "Ae".
        const std::size_t first = signs.size();
        for (const char32_t sign : typed)
            signs += signs.size() == first ? sign : sign | of_letter_before;
        if (match_case && letter != small)
            signs[first] = static_cast<char32_t>(u_toupper(static_cast<UChar32>(signs[first])));
        if (is_known && known->or_with != 0) signs += known->or_with | may_miss;
    }
}

std::u32string spell(char32_t character, bool match_case) {
    // A soft hyphen shows only where a line breaks at it, so it may be missing.
    if (character == U'\u00AD') return {U'-' | may_miss};
    if (is_without_meaning(character)) return {};
    UErrorCode status = U_ZERO_ERROR;
    const icu::Normalizer2* decomposition = icu::Normalizer2::getNFKDInstance(status);
    if (U_FAILURE(status)) throw std::runtime_error("Unicode tables could not be read");
    // Signs are replaced before the decomposition, which would turn U+00B4 into a blank and an
    // accent, and again on its parts, which may be such signs themselves: "ŉ" holds U+02BC.
    const icu::UnicodeString letters = decomposition->normalize(
        icu::UnicodeString(static_cast<UChar32>(typed_sign(character))), status);
    std::u32string signs;
    for (std::int32_t i = 0; i < letters.length(); i = letters.moveIndex32(i, 1))
        spell_letter(signs, typed_sign(static_cast<char32_t>(letters.char32At(i))), match_case);
    return signs;
}

// Those that are characters of their own.
bool is_raised_figure(char32_t c) {
    // Asked of the character as it was written, since its decomposition is a plain figure.
    return c == 0xB9 || c == 0xB2 || c == 0xB3 || (c >= 0x2070 && c <= 0x2079);
}

// An apostrophe, too, and the only sign of ASCII that is typed for another one.
constexpr char32_t backtick = U'`';

// A folder is bound to one way of spelling when it is made, so each way has its own, kept as long
// as the thread.
void add_letter(Spelling& text, char32_t character, bool match_case, std::uint32_t source) {
    thread_local pdf::Folder ignoring_case(spell, false), matching_case(spell, true);
    pdf::Folder& speller = match_case ? matching_case : ignoring_case;
    speller.append(text, character == backtick ? U'\'' : character, source);
}

}  // namespace

bool is_gap(char32_t sign) {
    return sign == blank || sign == line_end;
}

// One neighbour is enough, if no white space lies between it and the mark. Beside a word of size
// 12 the limit is 10.2: a run of 7 is a mark, one of 11 is not.
bool is_note_mark(const pdf::TextBlock& block, std::size_t run) {
    constexpr float largest = 0.85F;
    const std::u32string mark = code_points(block.runs[run].text);
    const auto are_letters = [](char32_t one, char32_t next) {
        return u_isUAlphabetic(static_cast<UChar32>(one)) &&
               u_isUAlphabetic(static_cast<UChar32>(next));
    };
    if (std::ranges::any_of(mark, is_white_space) ||
        std::ranges::adjacent_find(mark, are_letters) != mark.end())
        return false;
    const auto is_word = [&](std::size_t other, bool is_before) {
        const std::u32string text = code_points(block.runs[other].text);
        return !text.empty() && !is_white_space(is_before ? text.back() : text.front()) &&
               std::abs(block.runs[run].size) < largest * std::abs(block.runs[other].size);
    };
    return (run > 0 && is_word(run - 1, true)) ||
           (run + 1 < block.runs.size() && is_word(run + 1, false));
}

Spelling spell_block(const pdf::TextBlock& block, bool match_case) {
    Spelling text;
    // Counts the characters of all runs, with white space and skipped quote marks, so that a
    // sign's source remains a place in the whole block.
    std::uint32_t source = 0;
    char32_t gap = 0;
    for (const pdf::TextRun& run : block.runs) {
        const std::u32string codes = code_points(run.text);
        const bool is_mark =
            is_note_mark(block, static_cast<std::size_t>(&run - block.runs.data()));
        for (std::size_t i = 0; i < codes.size(); ++i, ++source) {
            if (is_white_space(codes[i])) {
                // White space in a row becomes one gap, and a line end among it wins over blanks.
                // The gap waits for a further character, so white space at the end of a block adds
                // none.
                gap = gap == line_end || codes[i] == U'\n' ? line_end : blank;
                continue;
            }
            const bool begins_line = gap == line_end || text.codes.empty();
            // The gap is left as it is, so in "> > text" the second mark still begins the line and
            // is skipped, too.
            if (begins_line && codes[i] == quote_mark) continue;
            if (gap != 0 && !text.codes.empty()) text.add(gap, source);
            gap = 0;
            const std::size_t first = text.codes.size();
            add_letter(text, codes[i], match_case, source);
            if (!is_mark && !is_raised_figure(codes[i])) continue;
            // One character may give several signs. Each gets this flag besides those it has.
            for (std::size_t sign = first; sign < text.codes.size(); ++sign)
                text.codes[sign] |= of_note_mark;
        }
    }
    return text;
}

std::u32string_view spelled(char32_t character) {
    thread_local Spelling letter;
    letter.codes.clear();
    letter.sources.clear();
    add_letter(letter, character, false, 0);
    // Has to come before the flags are taken off, as they tell which signs may be missing.
    std::erase_if(letter.codes, [](char32_t sign) { return (sign & may_miss) != 0; });
    for (char32_t& sign : letter.codes)
        sign = without_flags(sign);
    return letter.codes;
}

std::u32string spell_query(std::string_view text, bool match_case) {
    Spelling query;
    bool is_behind_blank = false;
    for (const char32_t code : code_points(text)) {
        if (is_white_space(code)) {
            is_behind_blank = true;
            continue;
        }
        if (is_behind_blank && !query.codes.empty()) query.add(blank, 0);
        is_behind_blank = false;
        add_letter(query, code, match_case, 0);
    }
    // A query shall begin with a sign that has to be there, so those in front that may be missing,
    // such as a soft hyphen, are cut off. If there are no others, the query becomes empty.
    const std::size_t first = std::min(
        query.codes.size(),
        static_cast<std::size_t>(
            std::ranges::find_if_not(query.codes, [](char32_t sign) { return sign & may_miss; }) -
            query.codes.begin()));
    return query.codes.substr(first);
}

}  // namespace orvan::redact

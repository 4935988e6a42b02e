#include "folding.h"

#include <unicode/locid.h>
#include <unicode/normalizer2.h>
#include <unicode/uchar.h>
#include <unicode/unistr.h>

#include <stdexcept>

namespace orvan::pdf {

namespace {

constexpr char32_t soft_hyphen = 0xAD;
constexpr char32_t arabic_stroke = 0x640;  // makes words longer

bool is_dash(char32_t c) {
    return (c >= 0x2010 && c <= 0x2015) || c == 0x2E3A || c == 0x2E3B || c == 0x2212 ||
           c == 0xFE58 || c == 0xFE63 || c == 0xFF0D;
}

// Joiners and marks of direction, which some programs write into words: of no meaning for a reader.
bool is_invisible(char32_t c) {
    return c == soft_hyphen || c == arabic_stroke || (c >= 0x200B && c <= 0x200F) || c == 0x2060 ||
           c == 0xFEFF;
}

const icu::Normalizer2& compatibility_decomposition() {
    UErrorCode status = U_ZERO_ERROR;
    const icu::Normalizer2* nfkd = icu::Normalizer2::getNFKDInstance(status);
    if (U_FAILURE(status)) throw std::runtime_error("Unicode tables could not be read");
    return *nfkd;
}

std::u32string fold(char32_t character, bool match_case) {
    UErrorCode status = U_ZERO_ERROR;
    const auto code = static_cast<UChar32>(character);
    const icu::UnicodeString decomposed =
        compatibility_decomposition().normalize(icu::UnicodeString(code), status);
    std::u32string folded;
    for (std::int32_t i = 0; i < decomposed.length(); i = decomposed.moveIndex32(i, 1)) {
        const UChar32 part = decomposed.char32At(i);
        icu::UnicodeString letters(static_cast<UChar32>(common_sign(static_cast<char32_t>(part))));
        if (!match_case) letters.toLower(icu::Locale::getRoot());
        for (std::int32_t k = 0; k < letters.length(); k = letters.moveIndex32(k, 1)) {
            const UChar32 letter = letters.char32At(k);
            if ((U_GET_GC_MASK(letter) & U_GC_M_MASK) == 0) folded += static_cast<char32_t>(letter);
        }
    }
    return folded;
}

Folder& folder(bool match_case) {
    thread_local Folder ignoring_case(fold, false), matching_case(fold, true);
    return match_case ? matching_case : ignoring_case;
}

// A hyphen behind a letter whose line ends, with another line to follow. Dashes do not break words.
bool is_at_line_end(std::u32string_view text, std::size_t i) {
    const char32_t hyphen = text[i];
    if (hyphen != U'-' && hyphen != soft_hyphen && hyphen != 0x2010) return false;
    if (i == 0 || !u_isUAlphabetic(static_cast<UChar32>(text[i - 1]))) return false;
    bool line_ends = false;
    for (++i; i < text.size() && is_white_space(text[i]); ++i)
        line_ends = line_ends || text[i] == U'\n';
    return line_ends && i < text.size();
}

bool is_mere_spacing(char32_t before, char32_t next) {
    return is_without_blanks(before) || is_without_blanks(next) ||
           is_korean(before) != is_korean(next);
}

}  // namespace

char32_t common_sign(char32_t c) {
    if (c < 0x80) return c;
    if (is_dash(c)) return U'-';
    const auto code = static_cast<UChar32>(c);
    if (u_isdigit(code)) return U'0' + static_cast<char32_t>(u_charDigitValue(code));
    constexpr char32_t kaf = 0x643, heh = 0x647, yeh = 0x64A;
    switch (c) {
        case 0x6A9:
        case 0x6AA:
            return kaf;
        case 0x6BE:
        case 0x6C1:
        case 0x6D5:
            return heh;
        case 0x649:
        case 0x6CC:
            return yeh;
        default:
            return c;
    }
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

FoldedText fold_text(std::u32string_view text, bool match_case, Lines lines) {
    Folder& letters = folder(match_case);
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
            i = next - 1;
        } else if (lines == Lines::OfAPage && is_at_line_end(text, i)) {
            folded.add(line_end_hyphen, source);
        } else if (!is_invisible(text[i])) {
            letters.append(folded, text[i], source);
        }
    }
    return folded;
}

}  // namespace orvan::pdf

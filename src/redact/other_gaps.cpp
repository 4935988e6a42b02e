/*
 * Finds a phrase in text that sets its blanks, line breaks or digit groups differently. Phrase and
 * text are both reduced to letters without gaps, each of which remembers the gap before it and its
 * place in the source. The bare codes are searched first, then matches() decides whether the gaps
 * may differ in that way. Places with the phrase's own gaps are left out, except for numbers.
 */
#include "other_gaps.h"

#include <unicode/uchar.h>

#include <algorithm>

#include "base/unicode.h"
#include "pdf/text/folding.h"

namespace orvan::redact {

namespace {

bool is_digit(char32_t c) {
    return c >= U'0' && c <= U'9';
}

bool is_letter_or_digit(char32_t c) {
    return u_isalnum(static_cast<UChar32>(c)) != 0;
}

}  // namespace

OtherGaps::OtherGaps(const std::string& phrase, bool match_case) : match_case_(match_case) {
    constexpr std::ptrdiff_t least_digits = 5;
    const std::u32string text = code_points(phrase);
    // Has to be known before letters_of() runs, which drops grouping signs only for numbers.
    is_number_ = std::ranges::count_if(text, is_digit) >= least_digits;
    phrase_ = letters_of(text);
    for (const Letter& letter : phrase_)
        codes_ += letter.code;
}

// Without the signs that group the digits of a number.
OtherGaps::Letters OtherGaps::letters_of(std::u32string_view text) const {
    const pdf::FoldedText folded = pdf::fold_text(text, match_case_, pdf::Lines::OfAQuery);
    constexpr std::u32string_view grouping = U"-/.";
    Letters letters;
    Gap gap = Gap::None;
    for (std::size_t i = 0; i < folded.codes.size(); ++i) {
        const char32_t code = folded.codes[i];
        const std::uint32_t source = folded.sources[i];
        // A sign groups only behind a digit: "555-0199" becomes 5550199 with a gap before the 0,
        // while the sign in "A-12345" stays a letter.
        const bool is_grouping = is_number_ && grouping.find(code) != grouping.npos &&
                                 !letters.empty() && is_digit(letters.back().code);
        if (code == U' ' || is_grouping) {
            std::size_t end = source;
            while (end < text.size() && u_isUWhiteSpace(static_cast<UChar32>(text[end])))
                ++end;
            const bool ends_line = text.substr(source, end - source).find(U'\n') != text.npos;
            // A line end outweighs a blank, also when a grouping sign follows it. This rests on
            // the order of the values in Gap.
            gap = ends_line ? Gap::LineEnd : std::max(gap, Gap::Blank);
            continue;
        }
        letters.push_back({code, source, gap});
        gap = Gap::None;
    }
    return letters;
}

std::vector<Span> OtherGaps::find_in(std::u32string_view text) const {
    std::vector<Span> spans;
    // Fewer than two letters have no gap between them that could differ.
    if (codes_.size() < 2) return spans;
    const Letters letters = letters_of(text);
    std::u32string codes;
    for (const Letter& letter : letters)
        codes += letter.code;
    // Codes and letters share their indices, so a place found is also that of the letter. The
    // search goes on one further, so a refused place can't hide one that overlaps it.
    for (std::size_t at = codes.find(codes_); at != codes.npos; at = codes.find(codes_, at + 1)) {
        if (!matches(letters, at)) continue;
        spans.push_back({letters[at].source, letters[at + codes_.size() - 1].source + 1});
    }
    return spans;
}

// As whole words: any letters follow each other somewhere when gaps do not count.
bool OtherGaps::matches(const Letters& text, std::size_t begin) const {
    const std::size_t end = begin + phrase_.size();
    const auto parts = [&](std::size_t letter) {
        return letter == 0 || letter == text.size() || text[letter].gap != Gap::None ||
               !is_letter_or_digit(text[letter - 1].code) || !is_letter_or_digit(text[letter].code);
    };
    if (!parts(begin) || !parts(end)) return false;
    bool differs = is_number_;  // by its signs, at least
    // Starts at 1, since the gap before the first letter lies outside the phrase.
    for (std::size_t i = 1; i < phrase_.size(); ++i) {
        const bool has_gap = text[begin + i].gap != Gap::None;
        if (has_gap == (phrase_[i].gap != Gap::None)) continue;
        differs = true;
        // A gap only in the text needs may_part(). One only in the phrase may be missing in
        // numbers or behind a sign: "Dr. Kos" finds "Dr.Kos", but "Anna Kos" doesn't find
        // "AnnaKos".
        if (has_gap ? !may_part(text, begin + i)
                    : is_letter_or_digit(phrase_[i - 1].code) && !is_number_) {
            return false;
        }
    }
    return differs;
}

// Whether there may be a gap before the letter where the phrase has none.
bool OtherGaps::may_part(const Letters& text, std::size_t letter) const {
    if (text[letter].gap == Gap::LineEnd) return true;
    if (is_number_ && (is_digit(text[letter - 1].code) || is_digit(text[letter].code))) return true;
    // Both neighbours have to be single letters: "Kos" finds "K O S", but not "K OS".
    const auto stands_alone = [&](std::size_t one) {
        return (one == 0 || text[one].gap != Gap::None) &&
               (one + 1 == text.size() || text[one + 1].gap != Gap::None);
    };
    return stands_alone(letter - 1) && stands_alone(letter);
}

}  // namespace orvan::redact

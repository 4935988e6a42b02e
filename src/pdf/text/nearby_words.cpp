/*
 * Decides whether a hyphen at a line's end goes when the line is joined to the next, by looking
 * for the word among those of the nearby pages. Tests on the two lines come first; only then are
 * the pages read, into a sorted set that later calls share. A hyphenated or whole form found there
 * settles it, then a word with the same beginning, then the parts themselves; without a reason to
 * keep the hyphen, the word is joined.
 */
#include "nearby_words.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <array>
#include <cmath>

#include "base/app_error.h"
#include "base/text_order.h"
#include "base/unicode.h"
#include "page_inspection.h"

namespace orvan::pdf {

namespace {

// On both sides.
constexpr std::size_t pages_around = 6;

bool is_letter(char32_t c) {
    return u_isalpha(static_cast<UChar32>(c)) != 0;
}
bool is_small(char32_t c) {
    return u_islower(static_cast<UChar32>(c)) != 0;
}

std::u32string small_letters(std::u32string_view text) {
    std::u32string small(text);
    for (char32_t& c : small)
        c = static_cast<char32_t>(u_tolower(static_cast<UChar32>(c)));
    return small;
}

}  // namespace

std::u32string NearbyWords::broken_word(std::u32string_view text, std::u32string_view next) {
    if (!text.ends_with(U'-') || next.empty() || !is_small(next[0])) return {};
    text.remove_suffix(1);
    const std::u32string_view word = text.substr(text.find_last_of(U' ') + 1);
    // Names, numbers and words with another hyphen keep theirs.
    if (word.empty() || !is_small(word.back()) || word.find(U'-') != word.npos) return {};
    // Signs around the word are left out: "(manip-" gives "manip", and "ulation," gives "ulation".
    const auto begin = std::find_if_not(word.rbegin(), word.rend(), is_letter).base();
    const auto end = std::ranges::find_if_not(next, is_letter);
    const std::u32string first = small_letters({begin, word.end()});
    const std::u32string second = small_letters({next.begin(), end});

    // read() leaves at least one entry, so an empty set means that the pages have not been read.
    if (words_.empty()) read();
    // Asked before the whole word, so the hyphen stays where both forms are found.
    if (has(first + U'-' + second)) return {};
    const std::u32string whole = first + second;
    if (has(whole)) return whole;
    // "manip-ulation", where there is "manipulate".
    const std::u32string stem = whole.substr(0, first.size() + 2);
    // The set is sorted, so a word with this beginning would stand right here. For "manip" and
    // "ulation" the stem is "manipul".
    const auto relative = words_.lower_bound(stem);
    const bool has_relative = stem.size() >= 4 && second.size() > 1 && relative != words_.end() &&
                              relative->starts_with(stem) && relative->find(U'-') == stem.npos;
    if (has_relative) return whole;
    // "ac-tual", as there is no word "tual"; "long-term" stays.
    static constexpr std::array<std::u32string_view, 24> compounding{
        U"all",  U"cross", U"ex",   U"far",   U"first", U"full", U"half", U"hard",
        U"high", U"left",  U"long", U"low",   U"non",   U"one",  U"part", U"right",
        U"self", U"short", U"so",   U"third", U"three", U"two",  U"well", U"year"};
    // "evidence-based"
    static constexpr std::array<std::u32string_view, 12> compounded{
        U"based", U"driven",  U"free",  U"funded",   U"level", U"oriented",
        U"owned", U"related", U"scale", U"specific", U"term",  U"wide"};
    // A single letter proves little: "a" and "bout" may both be found, and "a-bout" is still
    // "about".
    const bool are_words = (first.size() > 1 && has(first) && has(second)) ||
                           std::ranges::find(compounding, first) != compounding.end() ||
                           std::ranges::find(compounded, second) != compounded.end();
    return are_words || second.empty() ? std::u32string() : whole;
}

void NearbyWords::read() {
    const auto count = static_cast<std::size_t>(document_->page_count());
    const std::size_t end = std::min(page_ + pages_around + 1, count);
    // Page numbers are unsigned, so the way back is cut short at the first page: page 2 reads from
    // 0 up to 8, if there are as many.
    for (std::size_t page = page_ - std::min(page_, pages_around); page < end; ++page) {
        try {
            add(inspect_page_text(*document_, page));
        } catch (const AppError&) {
            continue;  // a page that cannot be read has nothing to tell
        }
    }
    words_.insert(U"");  // read, whatever was found
}

void NearbyWords::add(const PageTextLayout& blocks) {
    std::u32string text;
    for (const TextBlock& block : blocks) {
        for (const TextRun& run : block.runs)
            text += composed(code_points(run.text));
        text += U'\n';
    }
    text = small_letters(text);
    for (std::size_t begin = 0; begin < text.size();) {
        std::size_t end = begin;
        while (end < text.size() &&
               (is_letter(text[end]) || (text[end] == '-' && end > begin && end + 1 < text.size() &&
                                         is_letter(text[end + 1]))))
            ++end;
        // Neither half of a broken word is kept, or "manip" and "ulation" would pass for words and
        // hold on to their hyphen.
        const bool is_broken = text.compare(end, 2, U"-\n") == 0 ||
                               (begin > 1 && text.compare(begin - 2, 2, U"-\n") == 0);
        if (end > begin && !is_broken) words_.insert(text.substr(begin, end - begin));
        // Where no word begins, `end` has not moved, and the loop needs this one step to get on.
        begin = std::max(end, begin + 1);
    }
}

}  // namespace orvan::pdf

/*
 * Tells whether two halves of a word at a line's end belong together, judging by the words on the
 * pages nearby. The first question whose two lines pass the early checks makes read() go through
 * those pages. For each block add() puts whole words into words_ and sets those cut by a hyphen at
 * a line's end aside as halves. From these read() then judges whether hyphens break words here at
 * all, and later questions draw on the same words and that verdict.
 */
#include "nearby_words.h"

#include <unicode/uchar.h>

#include <algorithm>

#include "base/text_order.h"
#include "pdf/text/letters/folding.h"
#include "pdf/text/page_texts.h"
#include "pdf/text/search/matching.h"

namespace orvan::edit {

namespace {

// On both sides.
constexpr std::size_t pages_around = 6;

std::u32string small_letters(std::u32string_view text) {
    std::u32string small(text);
    for (char32_t& c : small)
        c = static_cast<char32_t>(u_tolower(c));
    return small;
}

}  // namespace

bool NearbyWords::is_broken(std::u32string_view text, std::u32string_view next) {
    if (text.empty() || !pdf::is_hyphen(text.back()) || next.empty() || !u_islower(next[0]))
        return false;
    text.remove_suffix(1);
    const std::u32string_view word = text.substr(text.find_last_of(U' ') + 1);
    // Names, numbers and words with another hyphen keep theirs, and nobody breaks off one letter.
    if (word.size() < 2 || !u_islower(word.back()) || word.find(U'-') != word.npos) return false;
    // Only the letters next to the break count: "(manip" gives "manip", and a comma behind the
    // second half is dropped.
    const auto begin = std::find_if_not(word.rbegin(), word.rend(), u_isalpha).base();
    const auto end = std::ranges::find_if_not(next, u_isalpha);
    const std::u32string first = small_letters({begin, word.end()});
    const std::u32string second = small_letters({next.begin(), end});

    // Empty means not read yet, as read() leaves at least the empty string in the set.
    if (words_.empty()) read();
    // Comes before the looser tests: one "well-known" elsewhere settles that the hyphen stays,
    // even if "wellknown" is found too.
    if (has(first + U'-' + second)) return false;
    if (is_word({first, second})) return true;
    // "evidence-based": syllables that are words are short ones.
    const bool has_own_word =
        (second.size() > 3 && has(second)) || (first.size() > 3 && has(first));
    return breaks_words_ && !has_own_word;
}

bool NearbyWords::is_one_word(std::u32string_view text, std::u32string_view next) {
    if (text.empty() || next.empty() || !pdf::is_korean(text.back()) || !pdf::is_korean(next[0]))
        return false;
    if (words_.empty()) read();
    const auto begin = std::find_if_not(text.rbegin(), text.rend(), u_isalpha).base();
    const std::u32string first(begin, text.end());
    const std::u32string second(next.begin(), std::ranges::find_if_not(next, u_isalpha));
    // The second half alone is not enough here, as a cut between two words would look the same.
    if (has(first + second)) return true;
    // What other words end with, as "으로" in "자동으로", begins none.
    return !has(second) && std::ranges::any_of(words_, [&](const std::u32string& word) {
        return word.size() > second.size() && word.ends_with(second) &&
               has(word.substr(0, word.size() - second.size()));
    });
}

// Or one like it: "manip-ulation", where there is "manipulate".
bool NearbyWords::is_word(const Halves& halves) const {
    const std::u32string whole = halves.first + halves.second;
    if (has(whole)) return true;
    // Two letters past the break: "manip" and "ulation" give "manipul". The set is sorted, so the
    // first word not below that is the only one that has to be looked at.
    const std::u32string stem = whole.substr(0, halves.first.size() + 2);
    const auto relative = words_.lower_bound(stem);
    return stem.size() >= 4 && halves.second.size() > 1 && relative != words_.end() &&
           relative->starts_with(stem) && relative->find(U'-') == stem.npos;
}

void NearbyWords::read() {
    const auto count = static_cast<std::size_t>(document_->pdfium().page_count());
    const std::size_t end = std::min(page_ + pages_around + 1, count);
    std::vector<Halves> broken;
    std::size_t lines = 0;
    // Page 10 of a long document takes in 4 to 16; page 2 begins at 0, since the subtraction must
    // not go below that in an unsigned number.
    for (std::size_t page = page_ - std::min(page_, pages_around); page < end; ++page) {
        try {
            for (const pdf::TextBlock& block : pdf::own_page_text(*document_, page)) {
                lines += block.place.lines.size();
                add(block, broken);
            }
        } catch (const AppError&) {
            continue;  // a page that cannot be read has nothing to tell
        }
    }
    words_.insert(U"");  // read, whatever was found
    // Of lines whose hyphens belong to their words there are two in a hundred.
    const bool are_many = broken.size() > 1 && 12 * broken.size() > lines;
    // Has to wait until all pages are in words_. More than one line in twelve is enough, so 5
    // broken words do for 59 lines but not for 60; otherwise a single one that stands whole
    // elsewhere, and nowhere with its hyphen, will do. What expect_broken_words() has set stays
    // set.
    breaks_words_ |= are_many || std::ranges::any_of(broken, [&](const Halves& halves) {
                         return is_word(halves) && !has(halves.first + U'-' + halves.second);
                     });
}

void NearbyWords::add(const pdf::TextBlock& block, std::vector<Halves>& broken) {
    std::u32string text = small_letters(composed(pdf::block_text(block)));
    // One sign for all hyphens, the same that the lookups put between two halves.
    std::ranges::replace_if(text, pdf::is_hyphen, U'-');
    const auto letters_end = [&](std::size_t i) {
        while (i < text.size() && u_isalpha(text[i]))
            ++i;
        return i;
    };
    for (std::size_t begin = 0, end = 0; begin < text.size(); begin = std::max(end, begin + 1)) {
        end = letters_end(begin);
        if (end == begin) continue;
        const std::u32string first = text.substr(begin, end - begin);
        const bool is_cut_korean =
            text.compare(end, 1, U"\n") == 0 && pdf::is_korean(text[end - 1]);
        if (text.compare(end, 2, U"-\n") == 0 || is_cut_korean) {
            const std::size_t next = text.find(U'\n', end) + 1;
            end = letters_end(next);
            if (end > next && !is_cut_korean)
                broken.push_back({first, text.substr(next, end - next)});
            // Neither half goes into words_, where it would pass for a word of its own in later
            // lookups.
            continue;
        }
        words_.insert(first);
        // "state-of-the-art" adds "of", "state-of", "the", "state-of-the" and so on, each part and
        // each beginning of the whole.
        for (std::size_t next = end + 1; end + 1 < text.size() && text[end] == U'-';
             next = end + 1) {
            const std::size_t part_end = letters_end(next);
            // A last part that is itself cut at the line's end is left to the outer loop, which
            // goes on from this hyphen and takes that part as a first half.
            if (part_end == next || text.compare(part_end, 2, U"-\n") == 0) break;
            end = part_end;
            words_.insert(text.substr(next, end - next));
            words_.insert(text.substr(begin, end - begin));
        }
    }
}

}  // namespace orvan::edit

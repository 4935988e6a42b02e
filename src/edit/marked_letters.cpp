/*
 * Guesses which letters of a reworded text stand for marked letters of the old one, from
 * came_from, which tells where a new letter stood before. follow_letters() runs a Follower, whose
 * steps share came_from_, is_corrected_, is_followed_ and marked_ and depend on their order:
 * corrected words, then what stayed or moved, then replacements, joined letters and gaps.
 * returned_letters() asks the opposite, where words that were cut out earlier have come back. Both
 * judge words that are not quite equal through compare().
 */
#include "marked_letters.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <utility>

#include "pdf/text/word_matching.h"

namespace orvan::edit {

namespace {

using pdf::is_new;
using pdf::match_words;

// So few letters are a part of many words.
constexpr std::size_t few_letters = 3;
// So many are not found in another word by chance.
constexpr std::size_t many_letters = 6;

bool is_alphanumeric(char32_t letter) {
    return u_isalnum(static_cast<UChar32>(letter));
}

std::u32string_view part_of(std::u32string_view text, Stretch stretch) {
    return text.substr(stretch.begin, stretch.size());
}

// The ends of the text count as borders, and testing them first keeps both accesses inside it.
bool stands_apart(std::u32string_view text, Stretch word) {
    return (word.begin == 0 || !is_alphanumeric(text[word.begin - 1])) &&
           (word.end == text.size() || !is_alphanumeric(text[word.end]));
}

template <typename Test>
std::vector<Stretch> stretches_where(std::size_t size, Test test) {
    std::vector<bool> list(size);
    for (std::size_t i = 0; i < size; ++i)
        list[i] = test(i);
    return stretches(list);
}

template <typename Test>
std::size_t count_in(Stretch stretch, Test test) {
    std::size_t count = 0;
    for (std::size_t i = stretch.begin; i < stretch.end; ++i)
        count += test(i);
    return count;
}

// How many letters both have in the same order. None for what is too long to be a word.
std::size_t common_letters(std::u32string_view a, std::u32string_view b) {
    // The work grows with the product of both lengths. An answer of 0 makes longer stretches fail
    // the tests of Likeness.
    constexpr std::size_t longest_word = 200;
    if (std::max(a.size(), b.size()) > longest_word) return 0;
    // One row of the table for the longest common subsequence is enough. row[0] stays 0, so the
    // first letter of b needs no case of its own.
    std::vector<std::size_t> row(b.size() + 1);
    for (const char32_t letter : a) {
        std::size_t diagonal = 0;
        for (std::size_t i = 0; i < b.size(); ++i) {
            // row[i] is already of this letter, row[i + 1] still of the one before, and diagonal
            // is what row[i] held before this letter. 'word' and 'wird' end at 3: w, r and d.
            const std::size_t best = letter == b[i] ? diagonal + 1 : std::max(row[i], row[i + 1]);
            diagonal = std::exchange(row[i + 1], best);
        }
    }
    return row.back();
}

// New letters, compared with a word that they may stand for.
struct Likeness {
    Stretch place;
    std::size_t common = 0;
    std::size_t word_size = 0;

    // Of eight letters six must be there, as 4 * 6 = 3 * 8.
    bool has_most_of_word() const { return 4 * common >= 3 * word_size; }
    // Adds words of three letters: 'cat' and 'cut' share two, and 4 * 2 = 8 falls short of 3 * 3 =
    // 9. From four letters on, one wrong letter passes has_most_of_word() anyway.
    bool differs_in_one_letter() const {
        return word_size >= few_letters && place.size() == word_size && common + 1 == word_size;
    }
    // Six common letters allow for a stretch of up to nine.
    bool has_little_else() const { return 3 * common >= 2 * place.size(); }
};

// Finds the ends of the new word as well: a letter there may have been taken for one of its
// neighbour, a blank may have been typed into it, and signs may stand around it.
Likeness compare(std::u32string_view word, std::u32string_view text, Stretch place) {
    std::size_t common = common_letters(word, part_of(text, place));
    // Keeps the other stretch if it has at least gain more common letters. place and common change
    // together, so a failed try leaves both as they were.
    const auto take = [&](Stretch other, std::size_t gain) {
        const std::size_t now = common_letters(word, part_of(text, other));
        if (now < common + gain) return false;
        place = other;
        common = now;
        return true;
    };
    const auto is_letter = [&](std::size_t i) { return i < text.size() && text[i] != ' '; };
    while (place.begin > 0 && is_letter(place.begin - 1) && take({place.begin - 1, place.end}, 1)) {
    }
    while (is_letter(place.end) && take({place.begin, place.end + 1}, 1)) {
    }
    // A gain of 0 is enough here: a sign goes unless the word itself needs it. One letter stays in
    // any case, so the stretch cannot become empty.
    while (place.size() > 1 && !is_alphanumeric(text[place.begin]) &&
           take({place.begin + 1, place.end}, 0)) {
    }
    while (place.size() > 1 && !is_alphanumeric(text[place.end - 1]) &&
           take({place.begin, place.end - 1}, 0)) {
    }
    // Joins a word that a blank has split: for 'garden' and 'gar den' the stretch 'gar' has 3 in
    // common, 'den' must add its 3, and 6 are found.
    while (common >= few_letters && place.end < text.size() && text[place.end] == ' ') {
        std::size_t end = place.end + 1;
        while (end < text.size() && is_alphanumeric(text[end]))
            ++end;
        const std::size_t rest = end - place.end - 1;
        // Two blanks, or a sign behind the blank, give a rest of 0, which take() would accept
        // without any gain.
        if (rest == 0 || !take({place.begin, end}, rest)) break;
    }
    return {place, common, word.size()};
}

// Good for one run(), which moves marked_ out. Both texts and was_marked are referred to and have
// to outlive it, while came_from_ is a copy, because mark_like_words() rewrites it.
class Follower {
  public:
    Follower(const Rewording& change, const std::vector<bool>& was_marked)
        : old_text_(change.old_text),
          text_(change.text),
          came_from_(change.came_from),
          was_marked_(was_marked),
          is_corrected_(old_text_.size()),
          is_followed_(old_text_.size()),
          marked_(text_.size()) {}

    MarkedLetters run() {
        const std::vector<Stretch> words = stretches_where(
            old_text_.size(), [&](std::size_t i) { return was_marked_[i] && old_text_[i] != ' '; });
        // Has to come first: it takes stray letters out of came_from_ and sets is_corrected_, and
        // the steps below read both.
        for (const Stretch word : words)
            mark_like_words(word);
        MarkedLetters result;
        result.cut = mark_kept_and_moved_letters();
        mark_replacements();
        for (const Stretch word : words) {
            // A mark on just a part of a word is not stretched over what is typed beside that
            // part.
            if (stands_apart(old_text_, word)) mark_joined_letters(word);
            // Needs the replacements to be done, as they set is_followed_ too. One followed letter
            // is enough for a word not to be lost.
            result.has_lost_word |=
                count_in(word, [&](std::size_t i) { return is_followed_[i]; }) == 0;
        }
        mark_between();
        result.marked = std::move(marked_);
        return result;
    }

  private:
    bool is_added(std::size_t place) const { return came_from_[place] == is_new; }
    bool comes_from(std::size_t place, Stretch word) const {
        return came_from_[place] >= word.begin && came_from_[place] < word.end;
    }

    // Whether no word that has stayed stands between the old word and these new letters.
    bool is_in_place_of(Stretch word, Stretch place) const {
        // If 'Ann met Bob' becomes 'met Bob Ana' and 'met' was kept, its letters stood behind
        // 'Ann' and are now before 'Ana', so 'Ana' is not in place of 'Ann'.
        const auto has_crossed = [&](std::size_t i) {
            if (is_added(i) || text_[i] == ' ') return false;
            return i < place.begin ? came_from_[i] >= word.end
                                   : i >= place.end && came_from_[i] < word.begin;
        };
        return count_in({0, text_.size()}, has_crossed) == 0;
    }

    // What has become of a word that was corrected, and may have been moved as well.
    void mark_like_words(Stretch word) {
        const std::vector<Stretch> kept =
            stretches_where(text_.size(), [&](std::size_t i) { return comes_from(i, word); });
        // Unchanged, wherever it stands now: mark_kept_and_moved_letters() will mark it.
        if (kept.size() == 1 && kept[0].size() == word.size()) return;
        const auto is_own = [&](std::size_t i) { return comes_from(i, word); };
        const std::size_t kept_count = count_in({0, text_.size()}, is_own);
        // Kept and new letters go into one stretch, since a corrected word may be partly matched
        // and partly new.
        const auto may_be_it = [&](std::size_t i) {
            return text_[i] != ' ' && (is_added(i) || is_own(i));
        };
        for (const Stretch place : stretches_where(text_.size(), may_be_it)) {
            const Likeness like = compare(part_of(old_text_, word), text_, place);
            if (!like.has_most_of_word() && !like.differs_in_one_letter()) continue;
            const bool is_in_place = is_in_place_of(word, like.place);
            // Away from its old place a word needs better proof: one different letter does not
            // pass there by itself, and a word of up to five letters must also make up two thirds
            // of the stretch.
            const bool is_moved =
                like.has_most_of_word() && (word.size() >= many_letters || like.has_little_else());
            if (!is_in_place && !is_moved) continue;
            mark_all(marked_, like.place);
            mark_all(is_followed_, word);
            // The place stays marked, but if more letters were kept than are found here, it does
            // not explain them, and the word is not called corrected.
            if (!is_in_place || like.common < kept_count) continue;
            mark_all(is_corrected_, word);
            // Other words only happen to begin or end as it did.
            for (std::size_t i = 0; i < text_.size(); ++i) {
                // Once they are called new, such letters no longer bring a mark along in
                // mark_kept_and_moved_letters().
                if (is_own(i) && (i < like.place.begin || i >= like.place.end))
                    came_from_[i] = is_new;
            }
        }
    }

    // Answers what has neither stayed nor been put in elsewhere.
    std::vector<std::u32string> mark_kept_and_moved_letters() {
        std::vector<bool> is_lost = was_marked_;
        for (std::size_t i = 0; i < text_.size(); ++i) {
            if (is_added(i) || !was_marked_[came_from_[i]]) continue;
            is_lost[came_from_[i]] = false;
            is_followed_[came_from_[i]] = true;
            // Blanks are left to mark_between(), which looks at both their sides.
            if (text_[i] != ' ') marked_[i] = true;
        }
        std::vector<std::u32string> cut;
        for (Stretch lost : stretches(is_lost)) {
            // Takes one blank off either end. A lone blank at {5, 6} becomes {6, 6} first, and the
            // size test then keeps the end from falling below the beginning.
            lost.begin += old_text_[lost.begin] == ' ';
            lost.end -= lost.size() > 0 && old_text_[lost.end - 1] == ' ';
            // The size goes first: find() in mark_moved() would meet an empty string everywhere
            // and report it as moved.
            if (lost.size() == 0 || mark_moved(lost)) continue;
            // Up to three letters missing from a corrected word are the correction itself, not
            // something that was cut out.
            const bool is_typing_error = lost.size() <= few_letters && is_corrected_[lost.begin];
            if (!is_typing_error) cut.emplace_back(part_of(old_text_, lost));
        }
        return cut;
    }

    bool mark_moved(Stretch lost) {
        const std::u32string_view words = part_of(old_text_, lost);
        const auto is_typed = [&](std::size_t i) {
            return i < text_.size() && is_added(i) && is_alphanumeric(text_[i]);
        };
        bool is_moved = false;
        for (std::size_t at = text_.find(words); at != text_.npos; at = text_.find(words, at + 1)) {
            const Stretch place{at, at + words.size()};
            if (count_in(place, [&](std::size_t i) { return !is_added(i); }) > 0) continue;
            // A few letters lost from a corrected word turn up inside other new words by chance,
            // so there they do not count as moved.
            const bool is_in_new_word = (at > 0 && is_typed(at - 1)) || is_typed(place.end);
            if (is_in_new_word && words.size() <= few_letters && is_corrected_[lost.begin])
                continue;
            mark_all(marked_, place);
            mark_all(is_followed_, lost);
            is_moved = true;
        }
        return is_moved;
    }

    // The old letters between those that have stayed around these new ones.
    Stretch former_letters(Stretch added) const {
        // Needs kept letters on both sides, and the callers' stretches run on until they meet one.
        // If 'Eve' replaces 'Ann' in 'pay Ann now', the new {4, 7} gives the old {4, 7}: 3 + 1 and
        // 7.
        return {added.begin == 0 ? 0 : came_from_[added.begin - 1] + 1,
                added.end == text_.size() ? old_text_.size() : came_from_[added.end]};
    }

    // Of a corrected word it is known where it ends: what is typed beside it replaces nothing.
    void mark_replacement(Stretch added) {
        const auto is_replaced = [&](std::size_t i) {
            return was_marked_[i] && old_text_[i] != ' ' && !is_corrected_[i];
        };
        const Stretch former = former_letters(added);
        if (count_in(former, is_replaced) == 0) return;
        for (const Stretch word : stretches_where(
                 added.size(), [&](std::size_t i) { return text_[added.begin + i] != ' '; })) {
            mark_all(marked_, {added.begin + word.begin, added.begin + word.end});
            // This may cover unmarked letters too, but is_followed_ is read for marked words only.
            mark_all(is_followed_, former);
        }
    }

    // Goes over the text twice, first by unbroken runs of new letters, then by runs that go on
    // across blanks. These reach further back, so the second pass leaves out a run with an
    // unmarked old word among its former letters.
    void mark_replacements() {
        for (const Stretch added :
             stretches_where(text_.size(), [&](std::size_t i) { return is_added(i); }))
            mark_replacement(added);
        // Any blank among several new words may be taken for the old one behind a marked word.
        const auto is_new_or_blank = [&](std::size_t i) { return is_added(i) || text_[i] == ' '; };
        const auto was_public = [&](std::size_t i) {
            return !was_marked_[i] && old_text_[i] != ' ';
        };
        for (const Stretch added : stretches_where(text_.size(), is_new_or_blank)) {
            if (count_in(former_letters(added), was_public) == 0) mark_replacement(added);
        }
    }

    // Typed onto a word without a blank. A comma or a bracket at their far end is no part of it.
    void mark_joined_letters(Stretch word) {
        const auto joins = [&](std::size_t i) { return is_added(i) && text_[i] != ' '; };
        for (std::size_t i = 0; i < text_.size(); ++i) {
            if (!comes_from(i, word)) continue;
            // Walks outwards over new letters and marks as far as the last letter or digit: '-Lee'
            // typed onto 'Ann' is marked whole, a comma there stays bare.
            for (std::size_t at = i; at > 0 && joins(at - 1); --at) {
                if (is_alphanumeric(text_[at - 1])) mark_all(marked_, {at - 1, i});
            }
            for (std::size_t at = i + 1; at < text_.size() && joins(at); ++at) {
                if (is_alphanumeric(text_[at])) mark_all(marked_, {i, at + 1});
            }
        }
    }

    // Blanks and new words among marked ones.
    void mark_between() {
        const auto is_gap = [&](std::size_t i) {
            return text_[i] == ' ' || (is_added(i) && !marked_[i]);
        };
        for (const Stretch gap : stretches_where(text_.size(), is_gap)) {
            // A gap at either end of the text has one neighbour only and stays unmarked.
            if (gap.begin > 0 && gap.end < text_.size() && marked_[gap.begin - 1] &&
                marked_[gap.end])
                mark_all(marked_, gap);
        }
    }

    const std::u32string_view old_text_;
    const std::u32string_view text_;
    std::vector<std::size_t> came_from_;
    // For each old letter.
    const std::vector<bool>& was_marked_;
    std::vector<bool> is_corrected_;  // its word still stands there, a little changed
    std::vector<bool> is_followed_;   // something new is marked for it
    std::vector<bool> marked_;
};

}  // namespace

MarkedLetters follow_letters(const Rewording& change, const std::vector<bool>& was_marked) {
    return Follower(change, was_marked).run();
}

std::vector<bool> returned_letters(const Rewording& change, std::u32string_view words) {
    const std::u32string& text = change.text;
    const auto is_added = [&](std::size_t i) { return change.came_from[i] == is_new; };
    std::vector<bool> returned(text.size());
    for (std::size_t at = text.find(words); at != text.npos; at = text.find(words, at + 1)) {
        const Stretch place{at, at + words.size()};
        // One new letter is enough, unlike in mark_moved(), as the matcher may have taken the
        // others for old ones.
        if (count_in(place, is_added) == 0) continue;
        // Up to three letters must be a word of their own, or 'an' would be found in 'plan'.
        if (words.size() > few_letters || stands_apart(text, place)) mark_all(returned, place);
    }
    const std::vector<Stretch> added =
        stretches_where(text.size(), [&](std::size_t i) { return is_added(i) && text[i] != ' '; });
    const auto is_letter = [&](std::size_t i) { return words[i] != ' '; };
    for (const Stretch word : stretches_where(words.size(), is_letter)) {
        if (word.size() < many_letters) continue;
        for (const Stretch place : added) {
            // Who mends a letter of a word that was there has put nothing back.
            if (2 * place.size() < word.size()) continue;
            // compare() may widen the place over kept neighbours, so what is marked can hold
            // letters that are not new.
            const Likeness like = compare(part_of(words, word), text, place);
            if (like.has_most_of_word() && like.has_little_else()) mark_all(returned, like.place);
        }
    }
    return returned;
}

// The end is not included: false, true, true gives {1, 3}. Stretches come in order, hold at least
// one item and have a false one between them, on which former_letters() and mark_between() rely.
std::vector<Stretch> stretches(const std::vector<bool>& list) {
    std::vector<Stretch> found;
    for (std::size_t i = 0; i < list.size(); ++i) {
        if (!list[i]) continue;
        if (i == 0 || !list[i - 1]) found.push_back({i, i});
        found.back().end = i + 1;
    }
    return found;
}

// The stretch must end within the list, as nothing is tested here.
void mark_all(std::vector<bool>& marked, Stretch stretch) {
    for (std::size_t i = stretch.begin; i < stretch.end; ++i)
        marked[i] = true;
}

}  // namespace orvan::edit

/*
 * Splits text into words in a form that can be compared, and blackens those that match a list.
 * for_each_word reads the text once and hands words to Chain, which also joins the parts of dates
 * and numbers; Neighbours gets the results and adds pairs of words side by side. words_of gathers
 * all this into a set, found_in compares one word with such a set, and blackened does so for a
 * whole text. Places are counted in code points, from the first to behind the last, so that boxes
 * fit the text that was read.
 */
#include "compared_words.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <array>
#include <deque>
#include <vector>

#include "base/unicode.h"
#include "spelling.h"

namespace orvan::redact {

namespace {

using VisitWord = std::function<void(std::u32string, std::size_t, std::size_t)>;

constexpr std::size_t shortest = 3;
// Words hold only letters and digits, so a blank in one can only be the middle of a pair.
constexpr char32_t between_pair = U' ';
// They tell nothing of the address that was marked, and others would lose them.
constexpr std::array<std::u32string_view, 5> in_any_address{U"http", U"https", U"www", U"com",
                                                            U"org"};

// Lines may break between any two letters of these scripts.
bool needs_no_spaces(char32_t code) {
    return u_isalpha(static_cast<UChar32>(code)) &&
           (pdf::is_without_blanks(code) || pdf::is_korean(code));
}

// Accents that follow their letter, and what nobody sees, such as places for a hyphen.
bool is_unseen(UChar32 code) {
    return code > 0x7F && ((U_GET_GC_MASK(code) & U_GC_M_MASK) != 0 ||
                           u_hasBinaryProperty(code, UCHAR_DEFAULT_IGNORABLE_CODE_POINT));
}

using pdf::is_white_space;

// Where a word goes on that ends at `place` with a hyphen, which may be one that nobody sees.
std::optional<std::size_t> rest_of_word(std::u32string_view text, std::size_t place) {
    // In "exam-" with "ple" on the next line, the hyphen is at 4, the break at 5, and the answer
    // is 6. "well-known" has no blank behind its hyphen and gives none. An unseen hyphen was
    // skipped by the caller, so `place` is then the sign after it.
    constexpr char32_t soft_hyphen = 0xAD;
    const bool is_hyphen = text[place] == U'-' || text[place] == 0x2010;
    if (!is_hyphen && (place == 0 || text[place - 1] != soft_hyphen)) return std::nullopt;
    std::size_t rest = is_hyphen ? place + 1 : place;
    const std::size_t end = rest;
    while (rest < text.size() && is_white_space(text[rest]))
        ++rest;
    const bool goes_on = rest > end && rest < text.size() &&
                         u_isalpha(static_cast<UChar32>(text[rest])) &&
                         !needs_no_spaces(text[rest]);
    return goes_on ? std::optional(rest) : std::nullopt;
}

struct Word {
    std::u32string letters;
    std::size_t begin = 0;
    std::size_t end = 0;
    bool has_digit = false;
    bool is_capital = false;
};

// Words between which there is one sign each, as in a date.
class Chain {
  public:
    explicit Chain(const VisitWord& visit) : visit_(visit) {}

    void add(Word word) {
        // Long words without digits can't be part of a date or number: they end the chain before
        // them and stand alone.
        const bool can_belong = word.has_digit || word.letters.size() <= shortest;
        if (!can_belong || parts_.size() == most_parts) end();
        parts_.push_back(std::move(word));
        if (!can_belong) end();
    }

    void end() {
        Word whole;
        for (const Word& part : parts_) {
            whole.letters += part.letters;
            whole.has_digit |= part.has_digit;
        }
        // "12.05.1980" is visited as "12051980" from 0 to 10. Of its parts only "1980" follows,
        // since "12" and "05" are too short.
        if (parts_.size() > 1 && whole.has_digit && whole.letters.size() >= shortest) {
            visit_(std::move(whole.letters), parts_.front().begin, parts_.back().end);
        }
        for (Word& part : parts_) {
            // Two letters are enough for a word that begins with a capital, such as "Li".
            const bool is_name = part.is_capital && part.letters.size() == 2 && !part.has_digit;
            const bool is_short = part.letters.size() < shortest && !is_name;
            if (is_short || std::ranges::find(in_any_address, part.letters) != in_any_address.end())
                continue;
            // In "smith42" the last other sign is at 4, so 7 - 1 - 4 = 2 figures. With nothing but
            // figures, npos wraps round and the count is the whole length, which leaves an empty
            // name.
            const std::size_t figures =
                part.letters.size() - 1 - part.letters.find_last_not_of(U"0123456789");
            // Has to be copied before the letters are moved away in the next step.
            const std::u32string name = part.letters.substr(0, part.letters.size() - figures);
            visit_(std::move(part.letters), part.begin, part.end);
            if (figures > 0 && name.size() >= shortest)
                visit_(name, part.begin, part.end - figures);
        }
        parts_.clear();
    }

  private:
    static constexpr std::size_t most_parts = 12;

    // Only a reference: the function has to outlive the chain. A lambda passed directly would
    // become a temporary that is gone at once.
    const VisitWord& visit_;
    std::vector<Word> parts_;
};

// Finds out which words stand side by side: nothing but signs and short words lie between them.
class Neighbours {
  public:
    explicit Neighbours(const VisitWord& visit) : visit_(visit) {}

    void add(const std::u32string& letters, std::size_t begin, std::size_t end) {
        visit_(letters, begin, end);
        // Where the closest earlier word ends. Readings that overlap this one are passed over, and
        // 0 means there is none, as no word ends there.
        std::size_t nearest = 0;
        for (const Word& word : last_)
            if (word.end <= begin) nearest = std::max(nearest, word.end);
        for (const Word& word : last_) {
            if (word.end != nearest || word.letters == letters) continue;
            // Sorted, so that "berg anna" and "anna berg" give the same pair; its place still runs
            // from the earlier word to the end of this one.
            const auto& [first, second] = std::minmax(word.letters, letters);
            visit_(first + between_pair + second, word.begin, end);
        }
        last_.push_back({letters, begin, end});
        if (last_.size() > most_readings) last_.pop_front();
    }

  private:
    static constexpr std::size_t most_readings = 16;  // of one text: "12.05.1980", "12", "05", ...

    const VisitWord& visit_;
    std::deque<Word> last_;
};

// What a black box takes the place of.
struct BlackBox {
    std::size_t begin = 0;
    std::size_t end = 0;
};

// Short words aren't compared. But "77 88 99" goes with the code of its area.
BlackBox with_short_words(std::u32string_view text, BlackBox box) {
    const auto is_digit = [&](std::size_t at) {
        return at < text.size() && u_isdigit(static_cast<UChar32>(text[at]));
    };
    // The place before the first is behind the last one, too: there is nothing.
    const auto add = [&](std::size_t edge, std::size_t step) {
        // `step` is 1, or -1 as a wrapped unsigned number. In "030 77 88 99" with a box around
        // "030", the edge moves from 2 to 5, 8 and 11, so the box ends at 12.
        while (is_digit(edge) && edge + step < text.size() && is_white_space(text[edge + step])) {
            const std::size_t first = edge + 2 * step;
            std::size_t behind = first;
            while (is_digit(behind))
                behind += step;
            // One or two digits. Going backwards, both factors are wrapped and their product is
            // the plain count again.
            const bool is_short = behind != first && (behind - first) * step < shortest;
            const bool ends =
                behind >= text.size() || !u_isalpha(static_cast<UChar32>(text[behind]));
            if (!is_short || !ends) break;
            edge = behind - step;
        }
        return edge;
    };
    // Needs a box that isn't empty, as the last place in it is `end` - 1.
    return {add(box.begin, std::size_t{0} - 1), add(box.end - 1, 1) + 1};
}

bool are_one(std::u32string_view text, const BlackBox& box, const BlackBox& next) {
    return next.begin <= box.end ||
           std::ranges::all_of(text.substr(box.end, next.begin - box.end), is_white_space);
}

}  // namespace

// A sign that is no letter or digit adds nothing; for_each_word sees by the unchanged length that
// a word ends.
void append_compared(std::u32string& word, char32_t code) {
    for (const char32_t sign : spelled(code))
        if (u_isalnum(static_cast<UChar32>(sign))) word += sign;
}

// One word can be visited in several readings with overlapping places: whole, in parts, and in
// pairs. Callers have to expect that.
void for_each_word(std::u32string_view text, const VisitWord& visit_any) {
    static constexpr std::u32string_view dividers = U".,-/:_'\u2010\u2011\u2013\u2019";
    Neighbours neighbours(visit_any);
    const VisitWord visit = [&](const std::u32string& letters, std::size_t begin, std::size_t end) {
        neighbours.add(letters, begin, end);
    };
    Chain chain(visit);
    Word word;
    bool is_divided = false;  // by one sign from the word before
    std::u32string former;    // of a script without spaces
    std::size_t former_place = 0;
    const auto end_word = [&] {
        if (!word.letters.empty()) chain.add(std::move(word));
        word = {};
    };
    // Joins a word broken at a line's end: "exam-", break, "ple" gives "example" from 0 to 9. The
    // main loop still goes over the second half, so both halves are also tried on their own.
    const auto visit_whole = [&](const Word& begun, std::size_t rest) {
        std::u32string letters = begun.letters;
        for (; rest < text.size(); ++rest) {
            const auto next = static_cast<UChar32>(text[rest]);
            const std::size_t length = letters.size();
            append_compared(letters, text[rest]);
            if (letters.size() == length && !is_unseen(next)) break;
        }
        if (letters.size() >= shortest) visit(std::move(letters), begun.begin, rest);
    };
    for (std::size_t i = 0; i < text.size(); ++i) {
        const auto code = static_cast<UChar32>(text[i]);
        if (is_unseen(code)) {
            // It adds no letter, but belongs to the place of the word, so a box covers it too.
            if (!word.letters.empty()) word.end = i + 1;
            continue;
        }
        if (needs_no_spaces(text[i])) {
            end_word();
            chain.end();
            // Three such letters in a row, A, B and C, give AB and BC. That way a word of two or
            // more is found wherever it begins; one letter alone is not visited.
            if (!former.empty()) visit(former + text[i], former_place, i + 1);
            former = text[i];
            former_place = i;
            continue;
        }
        former.clear();
        const std::size_t length = word.letters.size();
        append_compared(word.letters, text[i]);
        if (word.letters.size() == length) {
            const auto rest = length > 0 && !word.has_digit ? rest_of_word(text, i) : std::nullopt;
            if (rest) {
                // Words before this one are visited first, so that Neighbours can pair them with
                // the whole.
                chain.end();
                visit_whole(word, *rest);
            }
            end_word();
            // One sign such as a dot keeps the chain going. A blank, or a second sign in a row,
            // ends it: "12, 05" is no chain.
            if (is_divided || dividers.find(text[i]) == dividers.npos) chain.end();
            is_divided = true;
            continue;
        }
        is_divided = false;
        if (length == 0) {
            word.begin = i;
            word.is_capital = u_isupper(code);
        }
        word.has_digit |= u_isdigit(code);
        word.end = i + 1;
    }
    // No sign follows the last word, so it is handed on here.
    end_word();
    chain.end();
}

Words words_of(std::u32string_view text) {
    Words words;
    for_each_word(text, [&](std::u32string word, std::size_t, std::size_t) {
        words.insert(std::move(word));
    });
    return words;
}

bool is_pair(const std::u32string& word) {
    return word.find(between_pair) != word.npos;
}

namespace {

constexpr std::size_t shortest_part = 4, longest_part = 40, longest_word = 100;

// Whether one would be found in the other by somebody who looks for it.
bool has_part(std::u32string_view word, std::u32string_view part) {
    // Equal words match at any length. Otherwise "berg" is found in "bergmann", but "ann" is not
    // found in "anna", having fewer than four letters.
    if (word == part) return true;
    // What is longer is data that looks like text.
    return part.size() >= shortest_part && part.size() <= longest_part &&
           word.size() <= longest_word && word.find(part) != word.npos;
}

}  // namespace

Words found_in(const std::u32string& word, const Words& words) {
    Words found;
    const std::size_t gap = word.find(between_pair);
    const std::u32string_view first = std::u32string_view(word).substr(0, gap);
    const auto add = [&](const std::u32string& sought) {
        const std::size_t middle = sought.find(between_pair);
        // Pairs are compared only with pairs and single words with single ones; in pairs, the
        // first halves and the second halves each have to match.
        if ((gap == word.npos) != (middle == sought.npos)) return;
        const std::u32string_view begin = std::u32string_view(sought).substr(0, middle);
        if (has_part(first, begin) &&
            (gap == word.npos || has_part(std::u32string_view(word).substr(gap + 1),
                                          std::u32string_view(sought).substr(middle + 1))))
            found.insert(sought);
    };
    constexpr std::size_t few = 64;
    if (words.size() <= few || word.size() > longest_word) {
        for (const std::u32string& sought : words)
            add(sought);
        return found;
    }
    // Each of them begins with some part of the word.
    if (words.contains(word)) found.insert(word);
    // The four signs may reach over the blank of a pair. For "li berger" the first part is "li b",
    // which leads to "li berg"; stopping at the end of "li" would miss it.
    for (std::size_t begin = 0; begin < first.size() && begin + shortest_part <= word.size();
         ++begin) {
        const std::u32string part = word.substr(begin, shortest_part);
        for (auto next = words.lower_bound(part); next != words.end() && next->starts_with(part);
             ++next)
            add(*next);
    }
    return found;
}

std::optional<std::string> blackened(const std::string& text, const Words& words) {
    const std::u32string characters = code_points(text);
    std::vector<BlackBox> boxes;
    for_each_word(characters, [&](const std::u32string& word, std::size_t begin, std::size_t end) {
        const bool is_covered =
            !boxes.empty() && begin >= boxes.back().begin && end <= boxes.back().end;
        if (is_covered || found_in(word, words).empty()) return;
        BlackBox box = with_short_words(characters, {begin, end});
        // A pair can reach back over several boxes, so it goes on until the last one stays apart.
        // This keeps the boxes in order and without overlap, as the copying below needs.
        while (!boxes.empty() && are_one(characters, boxes.back(), box)) {
            box = {std::min(box.begin, boxes.back().begin), std::max(box.end, boxes.back().end)};
            boxes.pop_back();
        }
        boxes.push_back(box);
    });
    if (boxes.empty()) return std::nullopt;
    std::string out;
    std::size_t copied = 0;
    const auto copy_to = [&](std::size_t end) {
        for (; copied < end; ++copied)
            append_utf8(out, characters[copied]);
    };
    for (const BlackBox& box : boxes) {
        copy_to(box.begin);
        // One block for each box, however long: "anna berg called" with the pair "anna berg"
        // becomes a block and " called", and the number of letters is not told.
        append_utf8(out, U'\u2588');
        copied = box.end;
    }
    copy_to(characters.size());
    return out;
}

}  // namespace orvan::redact

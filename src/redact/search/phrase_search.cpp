#include "phrase_search.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <optional>
#include <tuple>

#include "base/written_number.h"
#include "text_neighbours.h"

namespace orvan::redact {

namespace {

// Between what stands beside each other, wider than a blank.
constexpr char32_t column_gap = U'\t';

constexpr std::size_t most_steps = 20'000;  // from one place; hostile pages offer endless ways

bool is_digit_sign(char32_t sign) {
    return u_isdigit(static_cast<UChar32>(without_flags(sign))) != 0;
}
bool is_letter_sign(char32_t sign) {
    return u_isUAlphabetic(static_cast<UChar32>(without_flags(sign))) != 0;
}
bool is_of_word(char32_t sign) {
    const auto code = static_cast<UChar32>(without_flags(sign));
    return is_letter_sign(sign) || (U_GET_GC_MASK(code) & U_GC_N_MASK) != 0;
}
// Whether a word or number goes on from one sign to the other.
bool are_of_one_word(char32_t sign, char32_t other) {
    return is_of_word(sign) && is_of_word(other) && !((sign ^ other) & of_note_mark);
}
// Between the groups of a telephone number.
bool parts_digits(char32_t sign) {
    constexpr std::u32string_view signs = U" -/.()";
    return signs.find(without_flags(sign)) != signs.npos;
}

// Whether nothing but zeros stands between the group's begin and this place.
bool begins_group(std::u32string_view signs, std::size_t place) {
    while (place > 0 && signs[place - 1] == U'0')
        --place;
    return place > 0 && parts_digits(signs[place - 1]);
}

class PhraseOnPage {
  public:
    // `neighbours` are those of the page, once somebody has needed them: few pages do.
    PhraseOnPage(std::u32string_view phrase, bool whole_word, const pdf::PageTextLayout& page,
                 const std::vector<Spelling>& texts, std::optional<TextNeighbours>& neighbours)
        : phrase_(phrase),
          whole_word_(whole_word),
          page_(page),
          texts_(texts),
          neighbours_(neighbours) {
        // Shorter ones are amounts and dates, which their signs tell from others.
        constexpr int fewest_digits = 7;
        is_long_number_ = std::ranges::count_if(phrase, is_digit_sign) >= fewest_digits;
    }

    std::set<FoundPhrase> find() {
        std::set<FoundPhrase> found;
        const char32_t first = phrase_.front();
        for (std::size_t block = 0; block < texts_.size(); ++block) {
            const std::u32string& signs = texts_[block].codes;
            for (std::size_t i = 0; i < signs.size(); ++i) {
                if ((signs[i] & ~of_note_mark) != first || !begins_at({block, i})) continue;
                found.insert(found_parts());
                if (parts_.size() == 1) i = parts_.back().end.sign;
            }
        }
        return found;
    }

  private:
    struct Span {
        Spot begin;
        Spot end;               // its last sign
        bool has_line = false;  // else it is none
    };

    bool begins_at(Spot spot) {
        parts_ = {{spot, spot}};
        tried_.clear();
        steps_ = 0;
        return goes_on({spot.block, spot.sign + 1}, 1, spot, false) ||
               (pdf::is_without_blanks(phrase_.front()) && goes_down(spot, 1, false));
    }

    // Whether the phrase from `next` on stands at `spot`. `last` is the sign that was read before.
    // Once letters were joined that the page has apart, or the other way round, only whole words
    // count: "in a" is no "Ina" in "within all".
    bool goes_on(Spot spot, std::size_t next, Spot last, bool is_joined) {
        if (++steps_ > most_steps) return false;
        const std::u32string& signs = texts_[spot.block].codes;
        while (next < phrase_.size()) {
            const char32_t sought = phrase_[next];
            const char32_t sign = spot.sign < signs.size() ? signs[spot.sign] : line_end;
            const bool is_same = without_flags(sought) == without_flags(sign);
            const Spot behind{spot.block, spot.sign + 1};
            if (sought & may_miss) {
                if (is_same && goes_on(behind, next + 1, spot, is_joined)) return true;
                ++next;
            } else if (is_gap(sign)) {
                return crosses_gap(spot, next, last, is_joined);
            } else if (is_same) {
                if (sign & may_miss || pdf::is_without_blanks(sign)) {
                    if (goes_on(behind, next + 1, spot, is_joined)) return true;
                    if (pdf::is_without_blanks(sign)) return goes_down(spot, next + 1, is_joined);
                } else {
                    last = spot;
                    ++next;
                }
                spot = behind;
            } else if (sign & may_miss || (sign == U'-' && ends_line(behind))) {
                spot = behind;
            } else if (begins_note_mark(spot)) {
                while (spot.sign < signs.size() && signs[spot.sign] & of_note_mark)
                    ++spot.sign;
            } else if (sought == blank) {
                is_joined =
                    is_joined || (is_letter_sign(phrase_[next - 1]) && is_letter_sign(sign));
                ++next;
            } else if (is_long_number_ && parts_digits(sign)) {
                spot = behind;
            } else if (is_long_number_ && parts_digits(sought)) {
                ++next;
            } else if (is_long_number_ &&
                       (begins_group(signs, spot.sign) || begins_group(phrase_, next)) &&
                       (sign == U'0' || (sought == U'0' && !begins_part(spot)))) {
                // "160-0000123456789-12" and "160-123456789-12" are one account.
                if (sign == U'0')
                    spot = behind;
                else
                    ++next;
            } else {
                return false;
            }
        }
        return ends_at(last, is_joined);
    }

    bool goes_down(Spot spot, std::size_t next, bool is_joined) {
        if (next == phrase_.size()) return false;
        const std::optional<Spot> below = neighbours().character_below(spot);
        return below && jumps_to(*below, next, spot, is_joined);
    }

    // `gap` is a sign of the page, or the end of its block.
    bool crosses_gap(Spot gap, std::size_t next, Spot last, bool is_joined) {
        if (!is_in_last_part(last)) return false;
        const std::u32string& signs = texts_[gap.block].codes;
        const bool ends_block = gap.sign >= signs.size();
        const char32_t kind = ends_block ? line_end : signs[gap.sign];
        const auto reads_on_at = [&](Spot spot, char32_t width, bool has_line = false) {
            const bool is_behind = spot == Spot{gap.block, gap.sign + 1};
            const auto reads = [&](std::size_t from, bool joins) {
                if (!tried_.emplace(spot, from, joins).second) return false;
                return is_behind ? goes_on(spot, from, last, joins)
                                 : jumps_to(spot, from, last, joins, has_line);
            };
            if (phrase_[next] == blank && reads(next + 1, is_joined)) return true;
            if (is_hyphenated(gap, last)) return width == line_end && reads(next, is_joined);
            // A name's own hyphen may end the line.
            const bool has_hyphen = without_flags(texts_[last.block].codes[last.sign]) == U'-';
            return is_of_layout(width, last, spot, next) &&
                   reads(next, is_joined || !has_hyphen || width != line_end);
        };
        if (!ends_block && reads_on_at({gap.block, gap.sign + 1}, kind)) return true;
        const auto reads_along = [&](const TextNeighbours::Next& way) {
            // A name may have two cells of a table, but no two texts end and begin with one.
            const bool has_line =
                way.leaves_text && !neighbours().are_whole_lines(parts_.back().begin, last);
            return reads_on_at(way.begin, way.is_beside ? column_gap : line_end, has_line);
        };
        const bool is_within_line =
            kind == blank && neighbours().are_of_one_line(last, {gap.block, gap.sign + 1});
        return !is_within_line && std::ranges::any_of(neighbours().ways_on(last), reads_along);
    }

    bool jumps_to(Spot spot, std::size_t next, Spot last, bool is_joined, bool has_line = false) {
        parts_.back().end = last;
        parts_.push_back({spot, spot, has_line});
        if (goes_on(spot, next, last, is_joined)) return true;
        parts_.pop_back();
        return false;
    }

    bool is_hyphenated(Spot gap, Spot last) const {
        if (gap.sign == 0 || gap.block != last.block || last.sign + 1 >= gap.sign) return false;
        const std::u32string& signs = texts_[gap.block].codes;
        return without_flags(signs[gap.sign - 1]) == U'-' && is_letter_sign(signs[last.sign]);
    }

    // Whether the sought word, of which this is a sign, is so long that hardly any two others look
    // like it when a blank parts them.
    bool is_in_long_word(std::size_t sign) const {
        constexpr std::size_t shortest = 7;
        const std::size_t first = phrase_.find_last_of(blank, sign) + 1;
        return std::min(phrase_.find(blank, sign), phrase_.size()) - first >= shortest;
    }

    // Whether only the look of the page parts two signs, and a reader sees one word or number.
    // `sought` is the place of the second one in the phrase.
    bool is_of_layout(char32_t gap, Spot last, Spot next, std::size_t sought) {
        const char32_t one = texts_[last.block].codes[last.sign];
        const char32_t other = texts_[next.block].codes[next.sign];
        if (pdf::is_without_blanks(one) && pdf::is_without_blanks(other)) return true;
        const bool has_digit = is_digit_sign(one) || is_digit_sign(other);
        const bool are_spaced = stands_alone(texts_[last.block].codes, last.sign) &&
                                stands_alone(texts_[next.block].codes, next.sign);
        // Nobody writes a number from the top down: those are the rows of a table.
        if (are_spaced && !(gap == line_end && has_digit)) return true;
        if (gap == column_gap) return false;
        const bool are_words = is_of_word(one) && is_of_word(other);
        if (!are_words) return true;
        if (gap == blank)
            return has_digit || is_in_long_word(sought) ||
                   neighbours().are_evenly_apart(last, next);
        // A word that is broken without a hyphen had no room on a line of its own.
        return has_digit ? is_long_number_ : fills_line(last, next);
    }

    // Whether a word begins its line, or that of its column: there the next one begins beneath it.
    bool fills_line(Spot word, Spot next) {
        const std::u32string& signs = texts_[word.block].codes;
        while (word.sign > 0 && !is_gap(signs[word.sign - 1]))
            --word.sign;
        return word.sign == 0 || signs[word.sign - 1] != blank ||
               neighbours().begin_alike(word, next);
    }

    // With nothing but zeros before it: those of the phrase may stand where the eye didn't go.
    bool begins_part(Spot spot) const {
        const Spot begin = parts_.back().begin;
        return parts_.size() > 1 && spot.block == begin.block && spot.sign >= begin.sign &&
               texts_[spot.block].codes.find_first_not_of(U'0', begin.sign) >= spot.sign;
    }

    bool begins_note_mark(Spot spot) const {
        const std::u32string& signs = texts_[spot.block].codes;
        return signs[spot.sign] & of_note_mark && spot.sign > 0 &&
               !(signs[spot.sign - 1] & of_note_mark);
    }

    // Or that of its column, where two pass for one line.
    bool ends_line(Spot spot) {
        const std::u32string& signs = texts_[spot.block].codes;
        return spot.sign >= signs.size() || signs[spot.sign] == line_end ||
               (signs[spot.sign] == blank &&
                !neighbours().are_of_one_line({spot.block, spot.sign - 1},
                                              {spot.block, spot.sign + 1}));
    }

    // Whether anything was read since the eye has come to another place, such as a cell with
    // nothing but a hyphen.
    bool is_in_last_part(Spot last) const {
        const Spot begin = parts_.back().begin;
        return last.block == begin.block && last.sign >= begin.sign;
    }

    bool ends_at(Spot last, bool is_joined) {
        if (!is_in_last_part(last)) return false;
        parts_.back().end = last;
        if (parts_.back().has_line && !neighbours().are_whole_lines(parts_.back().begin, last))
            return false;
        const std::u32string& signs = texts_[last.block].codes;
        std::size_t next = last.sign + 1;
        if (next < signs.size() && signs[next] & of_letter_before) return false;
        if (!whole_word_ && !is_joined) return true;
        const Spot first = parts_.front().begin;
        while (next < signs.size() && signs[next] & may_miss)
            ++next;
        if (next < signs.size() && are_of_one_word(signs[last.sign], signs[next]) &&
            !is_cjk_joint(last, is_joined))
            return false;
        const std::u32string& begun = texts_[first.block].codes;
        return first.sign == 0 || !are_of_one_word(begun[first.sign - 1], begun[first.sign]) ||
               is_cjk_joint(first, is_joined);
    }

    // Words stand side by side there.
    bool is_cjk_joint(Spot spot, bool is_joined) const {
        return is_joined && !whole_word_ &&
               pdf::is_without_blanks(texts_[spot.block].codes[spot.sign]);
    }

    FoundPhrase found_parts() const {
        FoundPhrase found;
        for (const auto& [begin, end, has_line] : parts_) {
            const std::vector<std::uint32_t>& sources = texts_[begin.block].sources;
            found.push_back({begin.block, sources[begin.sign], sources[end.sign] + 1});
        }
        return found;
    }

    TextNeighbours& neighbours() {
        if (!neighbours_) neighbours_.emplace(page_, texts_);
        return *neighbours_;
    }

    const std::u32string_view phrase_;
    const bool whole_word_;
    const pdf::PageTextLayout& page_;
    const std::vector<Spelling>& texts_;
    std::optional<TextNeighbours>& neighbours_;
    bool is_long_number_ = false;
    std::vector<Span> parts_;
    std::set<std::tuple<Spot, std::size_t, bool>> tried_;
    std::size_t steps_ = 0;
};

}  // namespace

std::vector<std::set<FoundPhrase>> find_phrases(const std::vector<std::string>& phrases,
                                                bool match_case, bool whole_word,
                                                const pdf::PageTextLayout& page) {
    std::vector<Spelling> texts;
    for (const pdf::TextBlock& block : page)
        texts.push_back(spell_block(block, match_case));
    std::optional<TextNeighbours> neighbours;
    std::vector<std::set<FoundPhrase>> found(phrases.size());
    for (std::size_t i = 0; i < phrases.size(); ++i) {
        std::vector<std::string> writings = other_writings(phrases[i]);
        writings.push_back(phrases[i]);
        for (const std::string& writing : writings) {
            const std::u32string sought = spell_query(writing, match_case);
            if (!sought.empty())
                found[i].merge(PhraseOnPage(sought, whole_word, page, texts, neighbours).find());
        }
    }
    return found;
}

}  // namespace orvan::redact

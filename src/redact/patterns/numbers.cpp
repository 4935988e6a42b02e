/*
 * Splits a text into its groups of digits and decides which neighbouring groups make up one phone,
 * card or other number. NumberReader's constructor lists the readings that can begin at each
 * group, with a worth counted in digits; best_reading() then picks those that do not overlap and
 * are worth most together. read() marks the groups that these explain and tries the ones left over
 * with other checks. Two copies of the text share their positions: text_ keeps the ends of lines
 * and texts, plain_ has blanks there, so neither may change its length alone.
 */
#include "numbers.h"

#include <algorithm>
#include <cstdint>
#include <string>

#include "digit_runs.h"
#include "pattern_checks.h"
#include "phone_forms.h"

namespace orvan::redact {

namespace {

// Either four to six digits and one to four more groups, with one sign before each, or 13 to 19
// digits in one piece. The whole text has to fit, not a part of it.
bool is_card(std::string_view text) {
    static const Expression expression(R"(\A(?:\d{4,6}(?:[ .\-]\d{2,6}){1,4}|\d{13,19})\z)");
    return expression.find(text, 0).end > 0;
}

// The French and German numbers of insured people, "1 85 05 78 006 084 36", "65 120348 G 512", post
// boxes, "Postfach 10 06 14", parcels, "1Z 999 AA1 01 2345 6784", and accounts with a misread
// begin, "DEB9 3704 0044 0532": their ends look like phone numbers.
const Expression& known_numbers() {
    // The last form needs a digit straight after its capitals, so "DEB9 3704 0044 0532" fits and
    // "CALL 3704 0044 0532" does not.
    static const Expression expression(
        R"(\b[12] \d\d (?:0[1-9]|1[0-2]) \d[\dAB] \d{3} \d{3}(?: \d\d)?\b|)"
        R"(\b\d\d ?\d{6} ?[A-Z] ?\d{3}\b|\b1Z(?: ?[A-Z\d]{3}){2} ?\d\d(?: ?\d{4}){2}\b|)"
        R"(\b(?:Postfach|PF|Box|[BC]\.?P\.?) \d\d(?: \d\d)*\b|)"
        R"(\b[A-Z](?=[A-Z]*\d)[A-Z0-9]{3}(?: \d{4}){3,}(?: \d{1,3}\b)?)");
    return expression;
}

// "08:05 0177 5550 83": the minutes are no part of the phone number.
const Expression& times() {
    // The looks to both sides keep longer rows out: nothing in "1:08:05:33" is taken for a time.
    static const Expression expression(
        R"((?<![\d:.,])(?:[01]?\d|2[0-4]):[0-5]\d(?::[0-5]\d)?(?![\d:]))");
    return expression;
}

// Keeps only a view of the text, which has to outlive the reader. The candidates are all gathered
// in the constructor and stay unchanged from then on, as best_reading() holds pointers to them.
class NumberReader {
  public:
    NumberReader(std::string_view text, const std::vector<PatternMatch>& dates)
        : text_(text), plain_(text) {
        std::ranges::replace_if(
            plain_, [](char c) { return c >= '\n' && c <= '\f'; }, ' ');
        for (std::size_t at = 0; at < text.size(); ++at) {
            if (!is_digit(text[at])) continue;
            groups_.push_back({at, at});
            while (at < text.size() && is_digit(text[at]))
                ++at;
            groups_.back().end = at;
        }
        // add_other() writes into candidates_ by group, so the lists get their size when all
        // groups are found and before the first date is added.
        are_known_.resize(groups_.size());
        candidates_.resize(groups_.size());
        for (const PatternMatch& date : dates)
            add_other(date);
        for (PatternMatch time = times().find(plain_, 0); time.end > 0;
             time = times().find(plain_, time.end))
            add_other(time);
        accounts_ = find_accounts(plain_);
        // Searched in plain_, so that a number broken by the end of a line fits where the pattern
        // has a blank. An end of 0 means that nothing more was found.
        for (PatternMatch known = known_numbers().find(plain_, 0); known.end > 0;
             known = known_numbers().find(plain_, known.end))
            accounts_.push_back(known);
        for (const PatternMatch& account : accounts_)
            add_other(account);
        for (std::size_t i = 0; i < groups_.size(); ++i) {
            add_amount(i);
            // A worth of 1 is just enough to beat leaving the group over, so a longer reading that
            // takes it in wins easily.
            if (is_of_place(i)) candidates_[i].push_back({Meaning::Other, i, i + 1, groups_[i], 1});
            add_numbers(i);
        }
    }

    Numbers read() {
        Numbers numbers;
        for (const Number& number : best_reading()) {
            // Amounts are marked as not known, so add_rest() may still read their groups as a
            // phone or a card. The other meanings shut their groups out.
            std::fill_n(are_known_.begin() + static_cast<std::ptrdiff_t>(number.first),
                        number.end - number.first, number.meaning != Meaning::Amount);
            if (number.meaning == Meaning::Phone) numbers.phones.push_back(number.place);
            if (number.meaning == Meaning::Card) numbers.cards.push_back(number.place);
        }
        add_rest(numbers.phones, [this](const auto& place) { return is_phone(plain(place)); });
        // In "(0117 496 0777, evenings)" the closing bracket lies outside the number, so the
        // opening one belongs to the sentence and is dropped.
        for (PatternMatch& phone : numbers.phones)
            if (plain_[phone.begin] == '(' && plain(phone).find(')') == plain_.npos) ++phone.begin;
        // The first add_rest() does not change are_known_, so digits left over can be listed both
        // as a phone and as a card.
        add_rest(numbers.cards, [this](const auto& place) { return may_be_card(place); });
        numbers.accounts = accounts_;
        return numbers;
    }

  private:
    enum class Meaning : std::uint8_t { Phone, Card, Amount, Other };
    struct Number {
        Meaning meaning = Meaning::Other;
        std::size_t first = 0, end = 0;  // of the groups of digits
        PatternMatch place;
        std::size_t worth = 0;  // digits that have a meaning by it
    };
    // A date of 8 digits is worth 8 + 4 = 12 and so beats a phone of 11 digits that takes it in. A
    // phone of 11 digits without the usual length is worth only 6.
    static constexpr std::size_t most_digits = 19, sure = 4, unlikely = 5;
    static constexpr std::size_t fewest_digits = 9;  // of phones, as has_usual_length() has it

    std::size_t length(std::size_t group) const {
        return groups_[group].end - groups_[group].begin;
    }

    // Must not be asked of the last group, as it reads where the next one begins.
    std::string_view between(std::size_t group) const {
        return text_.substr(groups_[group].end, groups_[group + 1].begin - groups_[group].end);
    }

    // Whether one number may go on from this group to the next.
    bool goes_on(std::size_t group) const {
        constexpr std::size_t widest = 4;
        const std::string_view signs = between(group);
        // A point with a blank behind it ends an ordinal or a sentence. This is looked up in
        // text_, so a point at the end of a line, ".\n", still lets the number go on.
        const bool is_behind_ordinal = signs.starts_with(". ") || signs.starts_with(".\v");
        return signs.size() <= widest && !is_behind_ordinal &&
               signs.find_first_not_of(" -/.()\n\v\f") == signs.npos;
    }

    // With "+" and "(" in front.
    std::size_t begin_of(std::size_t group) const {
        // Works outwards from the digit: a bracket, then a plus, then a bracket before the plus.
        // So "(0", "+49", "+ 49", "+(49" and "(+49" are all taken in.
        std::size_t begin = groups_[group].begin;
        if (begin > 0 && plain_[begin - 1] == '(') --begin;
        if (begin > 0 && plain_[begin - 1] == '+') {
            --begin;
        } else if (begin > 1 && plain_[begin - 1] == ' ' && plain_[begin - 2] == '+') {
            begin -= 2;
        }
        return begin > 0 && plain_[begin] == '+' && plain_[begin - 1] == '(' ? begin - 1 : begin;
    }

    PatternMatch place_of(std::size_t first, std::size_t end) const {
        return {begin_of(first), groups_[end - 1].end};
    }

    std::string_view plain(const PatternMatch& place) const {
        return std::string_view(plain_).substr(place.begin, place.end - place.begin);
    }

    // Whether no sign ties a phone number to more. But a stroke may part two of them.
    bool stands_free(const PatternMatch& place) const {
        constexpr std::string_view ties = "-./";
        const auto [begin, end] = place;
        // A sign in front ties only if a digit stands on its far side: the hyphen in "12-0117
        // 4960777" does, the one in "Tel.-0117 4960777" does not.
        const char before = begin > 1 && is_digit(plain_[begin - 2]) ? plain_[begin - 1] : ' ';
        const bool is_tied = ties.find(before) != ties.npos || before == ',';  // "1,019"
        const bool ties_more = end + 1 < plain_.size() && is_digit(plain_[end + 1]) &&
                               (ties.find(plain_[end]) != ties.npos || plain_[end] == ':');
        const bool is_before_phone =
            ties_more && plain_[end] == '/' && has_usual_length(plain(place));
        static const Expression cents(R"(\A[.,]\d\d(?!\d))");  // "0900 123456 (0,49 EUR)"
        // The place that ends with the 0 of "(0,49" is followed by ",49" and falls away; the
        // shorter one that ends before the bracket can still stand.
        const bool is_price = cents.find(std::string_view(plain_).substr(end), 0).end > 0;
        return !is_tied && (!ties_more || is_before_phone) && !is_price;
    }

    void add_other(const PatternMatch& place) {
        // Gives the first group that begins at or after a position. A group that the place enters
        // in its middle is thus left out, and one that begins inside the place is taken whole.
        const auto group_at = [&](std::size_t at) {
            const auto group = std::ranges::lower_bound(groups_, at, {}, &PatternMatch::begin);
            return static_cast<std::size_t>(group - groups_.begin());
        };
        const std::size_t first = group_at(place.begin), end = group_at(place.end);
        const std::size_t digits = count_digits(plain(place));
        if (end > first)
            candidates_[first].push_back({Meaning::Other, first, end, place, digits + sure});
    }

    // "1 050 000 000": its end looks like a phone number.
    void add_amount(std::size_t first) {
        constexpr std::size_t thousands = 3;
        if (length(first) > thousands || plain_[begin_of(first)] == '+' ||
            plain_[groups_[first].begin] == '0')
            return;
        std::size_t end = first + 1, digits = length(first);
        for (; end < groups_.size() && between(end - 1) == " " && length(end) == thousands; ++end)
            digits += thousands;
        // "1 050 000 000" gives four groups and a worth of 10. "212 555 0187" stops before its
        // group of four digits, and the two groups so far are too few.
        if (end - first > 2)
            candidates_[first].push_back(
                {Meaning::Amount, first, end, place_of(first, end), digits});
    }

    // "50667 Bonn"
    bool is_of_place(std::size_t group) const {
        const auto [begin, end] = groups_[group];
        return (end - begin == 4 || end - begin == 5) && (begin == 0 || plain_[begin - 1] == ' ') &&
               is_before_name(text_, end);
    }

    // What can hardly be anything else.
    void add_numbers(std::size_t first) {
        // Tries each end for one begin. A return means that no longer number is possible either,
        // while continue gives up this length only, since one more group may mend it.
        for (std::size_t end = first + 1; end <= groups_.size(); ++end) {
            const bool may_go_on =
                end == first + 1 ||
                (goes_on(end - 2) && count_digits(plain(place_of(first, end))) <= most_digits);
            if (!may_go_on || ends_text(first, end - 1)) return;
            const PatternMatch place = place_of(first, end);
            if (!accept_word_boundary(plain_, place.begin, place.end) ||
                (end > first + 1 && is_stray(first, end - 1)))
                continue;
            const std::size_t digits = count_digits(plain(place));
            const bool are_single = digits == end - first;  // in boxes, or the cells of a table
            if (reads_as(is_sure_card, place))
                candidates_[first].push_back({Meaning::Card, first, end, place, digits});
            // Of "212 555 0187 212 555 0188" each number vouches for the other, so neither has to
            // pass is_surely_phone().
            const bool is_one_of_two = end == first + 3 && is_national(first) &&
                                       (is_national(end) || (first >= 3 && is_national(first - 3)));
            if ((!is_one_of_two && !reads_as(is_surely_phone, place)) || !stands_free(place))
                continue;
            const bool is_likely = has_usual_length(plain(place));
            const std::string_view spread = text_.substr(place.begin, place.end - place.begin);
            const bool is_spread =
                !spread.starts_with('+') && spread.find_first_of("\v\f") != spread.npos;
            // Others without the usual length only lose some worth. Single digits and numbers
            // spread over several texts are given up, as chance puts such digits together too
            // easily.
            if ((are_single || is_spread) && !is_likely) continue;
            candidates_[first].push_back(
                {Meaning::Phone, first, end, place, digits - (is_likely ? 0 : unlikely)});
        }
    }

    // "212 555 0187": nothing else tells where one of two ends that stand side by side.
    bool is_national(std::size_t first) const {
        return first + 3 <= groups_.size() && length(first) == 3 && length(first + 1) == 3 &&
               length(first + 2) == 4 && between(first) == " " && between(first + 1) == " ";
    }

    // "0117 496 0777 9 to 17", "030 5550184 / 1. floor", "07700 900461 - 1", "030 5550184. 14
    // days", but not "0421 33 44 55 6 or" nor "04681 5550 12 or".
    bool is_stray(std::size_t first, std::size_t group) const {
        const auto [begin, end] = groups_[group];
        const bool is_extension =
            begin > 2 && plain_[begin - 2] == '-' && is_digit(plain_[begin - 3]);
        // Asked only of a group behind the first, so a digit stands somewhere before it. Once the
        // sign in front is a blank, begin - 2 is therefore inside the text.
        if (end - begin > 2 || plain_[begin] == '0' || plain_[begin - 1] != ' ' || is_extension)
            return false;
        const std::string_view phone = plain(place_of(first, group));
        const bool is_whole = is_surely_phone(phone) && has_usual_length(phone);
        const bool needs_no_more = is_whole && national_digits(phone) > fewest_digits;
        const std::size_t behind = end + (plain_.compare(end, 1, ".") == 0 ? 1 : 0);  // "3. floor"
        if (needs_no_more && text_[begin - 1] == '\n' && is_before_name(text_, behind)) return true;
        // A number written in pairs may end in one digit. Without this step, the 6 of "0421 33 44
        // 55 6 or" would be cut off by the rule for single digits below.
        const bool is_behind_pairs = group > 1 && length(group - 1) == 2 && length(group - 2) == 2;
        if (is_behind_pairs) return false;
        const bool is_before_blank = plain_.compare(end, 1, " ") == 0;
        // One digit goes even if the number before it is not whole, as the 9 of "0117 496 0777 9
        // to 17". Two digits need the further proof below.
        if (end - begin == 1 && (is_before_blank || plain_.compare(end, 2, ". ") == 0)) return true;
        const bool ends_sentence = plain_.compare(begin - 2, 2, ". ") == 0;
        const bool is_behind_stroke = plain_.compare(begin - 2, 2, "- ") == 0;
        return (is_whole && ends_sentence) ||
               (needs_no_more && (is_behind_stroke || (is_before_blank && length(group - 1) > 3)));
    }

    // As it is written, or when the end of a line broke a group of its digits, or each is in a box.
    bool reads_as(bool (*is_one)(std::string_view number), const PatternMatch& place) const {
        if (is_one(plain(place))) return true;
        // Postcodes, points, and others that stand above each other.
        static const Expression rows(R"(\A(?:0\d{4} 0\d{4}\z|\d[ ]))");
        // These checks hold back only the joined form; a number that fits as it is written was
        // accepted above.
        if (counts_up(plain(place)) || is_amount(plain(place))) return false;
        std::string whole(text_.substr(place.begin, place.end - place.begin));
        // In boxes of a form, or spaced as if they were.
        static const Expression single_digits(R"(\A\d(?:[\v ]\d)+\z)");
        const bool are_in_boxes = single_digits.find(whole, 0).end > 0;
        if (!are_in_boxes && rows.find(plain(place), 0).end > 0) return false;
        const auto is_left_out = [&](char c) {
            return are_in_boxes ? c == '\v' || c == ' ' : c == '\n' || c == '\f';
        };
        // "0117 496 07\n77" becomes "0117 496 0777" and is tried again. Blanks go only in boxes,
        // as elsewhere they show the groups that has_card_groups() compares. With nothing to leave
        // out there is no second form to try.
        return std::erase_if(whole, is_left_out) > 0 && is_one(whole);
    }

    static bool is_sure_card(std::string_view number) {
        return number.front() != '0' && has_card_groups(number) && accept_card_text(number);
    }

    // Whether a number that began in another text of the page ends before this group: it needs
    // nothing more, another one begins here, or both are rows of a list.
    bool ends_text(std::size_t first, std::size_t group) const {
        if (group == first) return false;
        const bool is_beside = between(group - 1).find('\v') != text_.npos;
        const bool are_in_boxes = length(group) == 1 && length(group - 1) == 1;
        // '\v' stands before a text beside the last one, '\f' before another one. With neither of
        // them the number simply goes on, and so it does between boxes of one digit each.
        if (is_beside ? are_in_boxes : between(group - 1).find('\f') == text_.npos) return false;
        const std::string_view before = plain(place_of(first, group));
        const bool is_whole = is_surely_phone(before) && has_usual_length(before);
        if (is_beside)
            return is_whole || length(group - 1) >= fewest_phone_digits || begins_another(group) ||
                   is_of_place(group) ||
                   (length(group) <= 2 && plain_.compare(groups_[group].end, 1, ".") == 0);
        // Lines are compared only if all groups so far stand in the one above. A number that
        // already came over the end of a line is not cut for looking like a row.
        const bool begins_above = first_in_line(group - 1) <= first && !lacks_pairs(before);
        return is_whole || begins_another(group) || (begins_above && are_rows(group));
    }

    // With a dialling code, and with enough digits behind it.
    bool begins_another(std::size_t group) const {
        const auto [begin, end] = groups_[group];
        if (end - begin <= 2) return false;
        if (begin_of(group) != begin) return true;
        if (plain_[begin] != '0') return false;
        std::size_t last = group;
        while (last + 1 < groups_.size() && goes_on(last))
            ++last;
        // A 0 in front is not enough: the digits are counted as far as goes_on() allows, so that a
        // short last group with a 0 can still belong to the number before it.
        return count_digits(plain(place_of(group, last + 1))) >= fewest_phone_digits;
    }

    std::size_t first_in_line(std::size_t group) const {
        while (group > 0 && between(group - 1).find_first_of("\n\f") == text_.npos)
            --group;
        return group;
    }

    // Whether this group begins a line that is made like the one above.
    bool are_rows(std::size_t group) const {
        // Called only when a '\f' parts this group from the one before, so border is found and a
        // digit stands above it. If no line ends above, npos + 1 gives 0, the begin of the text.
        const std::size_t border = text_.rfind('\f', groups_[group].begin);
        const std::size_t top = text_.find_last_of("\n\f", border - 1) + 1;
        const std::size_t end = std::min(text_.find_first_of("\n\f", border + 1), text_.size());
        return form_of(text_.substr(top, border - top)) ==
               form_of(text_.substr(border + 1, end - border - 1));
    }

    std::vector<Number> best_reading() const {
        struct Step {
            std::size_t worth = 0;
            const Number* number = nullptr;
        };
        // best[i] has the greatest worth from group i to the end, and the extra last entry stays
        // 0. Going backwards makes best[number.end] final before it is used. A null number leaves
        // group i over.
        std::vector<Step> best(groups_.size() + 1);
        for (std::size_t i = groups_.size(); i-- > 0;) {
            best[i].worth = best[i + 1].worth;
            for (const Number& number : candidates_[i]) {
                // Of two readings, the one with fewer numbers.
                const std::size_t worth = 2 * number.worth - 1 + best[number.end].worth;
                // Twelve digits as one number give 23, as two of six 11 + 11 = 22. At equal worth
                // the earlier candidate stays, and dates, times and accounts were added first.
                if (worth > best[i].worth) best[i] = {worth, &number};
            }
        }
        std::vector<Number> numbers;
        for (std::size_t i = 0; i < groups_.size();) {
            if (best[i].number) numbers.push_back(*best[i].number);
            i = best[i].number ? best[i].number->end : i + 1;
        }
        return numbers;
    }

    // Wider than is_sure_card(): "41111 11111 111111" passes here, though its groups are none of
    // the known ones.
    bool may_be_card(const PatternMatch& place) const {
        const auto is_one = [](std::string_view number) {
            return accept_card_text(number) && is_card(number);
        };
        return reads_as(is_one, place);
    }

    // Whether a number can end before this group, as what stands there has a meaning or is no part
    // of it.
    bool may_part(std::size_t group) const {
        if (group == 0 || group == groups_.size()) return true;
        if (are_known_[group - 1] || are_known_[group]) return true;
        constexpr std::string_view separators = " -./,\n";
        const std::size_t end = groups_[group - 1].end;
        const std::string_view signs = text_.substr(end, begin_of(group) - end);
        // One such sign could as well stand inside a number, so none may end there. The two signs
        // of ", " do part, and so does a single '\v' or '\f'.
        return signs.size() != 1 || separators.find(signs) == separators.npos;
    }

    // What is left over can only be a number as a whole.
    void add_rest(std::vector<PatternMatch>& numbers, const auto& may_be) const {
        for (std::size_t first = 0; first < groups_.size(); ++first) {
            if (are_known_[first] || !may_part(first)) continue;
            std::size_t end = first + 1, longest = 0;
            for (; end <= groups_.size(); ++end) {
                const PatternMatch place = place_of(first, end);
                if (count_digits(plain(place)) > most_digits) break;
                // A length that fails is passed over, since a longer one may still fit; the
                // longest that does is kept.
                if (may_part(end) && accept_word_boundary(plain_, place.begin, place.end) &&
                    may_be(place))
                    longest = end;
                // The test for the last group has to come first, as the others read the group at
                // end.
                if (end == groups_.size() || are_known_[end] || !goes_on(end - 1) ||
                    between(end - 1).find_first_of("\v\f") != text_.npos)
                    break;
            }
            if (longest == 0) continue;
            numbers.push_back(place_of(first, longest));
            first = longest - 1;
        }
        // Numbers from best_reading() are already in the list, and those found here may stand
        // before them in the text.
        std::ranges::sort(numbers, {}, &PatternMatch::begin);
    }

    const std::string_view text_;
    std::string plain_;  // all ends of lines are blanks
    std::vector<PatternMatch> accounts_;
    std::vector<PatternMatch> groups_;  // of digits
    std::vector<bool> are_known_;
    std::vector<std::vector<Number>> candidates_;  // by their first groups
};

}  // namespace

// The dates only compete with the other readings for their digits and are not part of the result.
// Its places hold for this text alone.
Numbers read_numbers(std::string_view text, const std::vector<PatternMatch>& dates) {
    return NumberReader(text, dates).read();
}

}  // namespace orvan::redact

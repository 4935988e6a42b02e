#pragma once

#include <cstddef>
#include <string_view>
#include <vector>

#include "expression.h"

namespace orvan::redact {

// Whether a match can be what it looks like: digit counts, check digits, days and months.
bool accept_card_text(std::string_view match);
inline constexpr std::size_t jmbg_digits = 13;
bool is_citizen(std::string_view number);

// As cards have them printed.
bool has_card_groups(std::string_view match);

// Whether what stands around it lets it be a whole one. Positions are bytes of `text`.
bool accept_word_boundary(std::string_view text, std::size_t begin, std::size_t end);
bool accept_ssn(std::string_view text, const PatternMatch& match);
bool accept_date(std::string_view text, const PatternMatch& match);

// "10." and below it "11.", or "12.10. Liability": such figures number what they stand before, and
// are no day with its month.
bool numbers_lines(std::string_view text, std::size_t begin, std::size_t end);

// Whether a name follows, as that of a town does behind its postcode.
bool is_before_name(std::string_view text, std::size_t at);

// International numbers of bank accounts, whose groups can pass for cards and phones: "DE89 3704
// 0044 0532 0130 00".
std::vector<PatternMatch> find_accounts(std::string_view text);

// How a line is set that a word ends.
struct WordEnd {
    bool begins_line = false;  // nothing else stands before the word
    bool is_full = false;      // not even a letter more had room behind it
    bool flows_on = false;     // a sentence does
};

// Whether an address goes on from the end of a line, which `begun` stands before, to the `rest` in
// the next one. Programs break them behind a sign, or where a whole line has no room for them;
// elsewhere a name, a town or the end of a sentence stands above an address.
bool is_broken_address(std::u32string_view begun, std::u32string_view rest, const WordEnd& end);

}  // namespace orvan::redact

#pragma once

#include <cstddef>
#include <string_view>
#include <vector>

#include "expression.h"

namespace orvan::redact {

// Whether a match can be what it looks like: digit counts, check digits, days and months.
bool accept_card_text(std::string_view match);
bool accept_ssn_text(std::string_view match);
bool accept_email_text(std::string_view match);
bool accept_date_text(std::string_view match);
inline constexpr std::size_t jmbg_digits = 13;
bool accept_jmbg_text(std::string_view match);
inline constexpr std::size_t fewest_phone_digits = 7;
bool accept_phone_text(std::string_view match);
bool has_digits_of_phone(std::string_view match);
std::size_t count_digits(std::string_view match);

// "192.168.1.20", but not "62.12.34.56": some write phone numbers so.
bool is_ip_address(std::string_view match);

// "2023/2024", "567/2023".
bool ends_in_a_year(std::string_view match);

// Whether a number begins as only phone numbers do: with "+", "(0" or a zero, or has
// the groups of "1-800-555-0199".
bool is_dialled(std::string_view match);

// "14 250.00"
bool is_amount(std::string_view match);

// As most phone numbers have it; others may hold something else, or not all.
bool has_usual_length(std::string_view phone);

// "1 2 3 4"
bool counts_up(std::string_view match);

// "01 02 03 04": of a table, unless they are the five pairs of a French phone number.
bool is_row_of_figures(std::string_view match);

// As cards have them printed.
bool has_card_groups(std::string_view match);

// "555-0199", "3248-555", "212-555-0187": called without a code before it.
bool is_local_phone(std::string_view match);

// Whether what stands around it lets it be a whole one. Positions are bytes of `text`.
bool accept_word_boundary(std::string_view text, std::size_t begin, std::size_t end);
bool accept_ssn_context(std::string_view text, std::size_t begin, std::size_t end);
bool accept_email_context(std::string_view text, std::size_t begin, std::size_t end);
bool accept_date_context(std::string_view text, std::size_t begin, std::size_t end);

// "10." and below it "11.", or "12.10. Liability": such figures number what they stand before, and
// are no day with its month.
bool numbers_lines(std::string_view text, std::size_t begin, std::size_t end);

// Whether a name follows, as that of a town does behind its postcode.
bool is_before_name(std::string_view text, std::size_t at);

// International numbers of bank accounts, whose groups can pass for cards and phones: "DE89 3704
// 0044 0532 0130 00".
std::vector<PatternMatch> find_accounts(std::string_view text);

}  // namespace orvan::redact

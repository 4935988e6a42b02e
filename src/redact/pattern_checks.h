#pragma once

#include <cstddef>
#include <string_view>

namespace orvan::redact {

// Whether a match can be what it looks like: digit counts, check digits, days and months.
bool accept_card_text(std::string_view match);
bool accept_ssn_text(std::string_view match);
bool accept_email_text(std::string_view match);
bool accept_date_text(std::string_view match);
inline constexpr std::size_t jmbg_digits = 13;
bool accept_jmbg_text(std::string_view match);
inline constexpr std::size_t fewest_phone_digits = 7;
bool has_digits_of_phone(std::string_view match);
std::size_t count_digits(std::string_view match);

// "192.168.1.20", but not "62.12.34.56": some write phone numbers so.
bool is_ip_address(std::string_view match);

// "2023/2024", "567/2023".
bool ends_in_a_year(std::string_view match);

// Whether a number begins as only phone numbers do: with "+", "(0" or a zero, or has
// the groups of "1-800-555-0199".
bool is_dialled(std::string_view match);

// "555-0199", "3248-555", "212-555-0187": called without a code before it.
bool is_local_phone(std::string_view match);

// Whether what stands around it lets it be a whole one. Positions are bytes of `text`.
bool accept_word_boundary(std::string_view text, std::size_t begin, std::size_t end);
bool accept_card_context(std::string_view text, std::size_t begin, std::size_t end);
bool accept_ssn_context(std::string_view text, std::size_t begin, std::size_t end);
bool accept_phone_context(std::string_view text, std::size_t begin, std::size_t end);
bool accept_email_context(std::string_view text, std::size_t begin, std::size_t end);
bool accept_date_context(std::string_view text, std::size_t begin, std::size_t end);

}  // namespace orvan::redact

#pragma once

#include <cstddef>
#include <string_view>
#include <vector>

#include "expression.h"

namespace orvan::redact {

inline constexpr std::size_t fewest_phone_digits = 7;

// Whether a number, with what parts its groups, can be that of a phone.
bool is_phone(std::string_view number);

// Whether it hardly can be anything else.
bool is_surely_phone(std::string_view number);

// Whether its form is rather that of a sum, a code or an article, so that it is one of a phone only
// where something calls it so.
bool needs_name(std::string_view number);

// As they are dialled within the country: "+49 341" is "0341".
std::size_t national_digits(std::string_view phone);

// As most phone numbers have it; others may hold something else, or not all.
bool has_usual_length(std::string_view phone);

// Whether it begins as only phone numbers do: with "+", "(0" or a zero, or has the groups of
// "1-800-555-0199".
bool is_dialled(std::string_view number);

// "555-0199", "3248-555", "212-555-0187": called without a code before it.
bool is_local_phone(std::string_view number);

// "01 42": whether it can only be the begin of a French phone number, which has five pairs.
bool lacks_pairs(std::string_view number);

// "14 250.00"
bool is_amount(std::string_view number);

// "1 2 3 4"
bool counts_up(std::string_view numbers);

// Adds what is only told by the phone number before it: extensions, "ext. 204", and others that are
// written as its end, "021/555-018, 555-019" and "030 5550-1840 bis -1844".
void add_further_phones(std::string_view text, std::vector<PatternMatch>& phones);

}  // namespace orvan::redact

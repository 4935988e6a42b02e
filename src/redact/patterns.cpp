#include "patterns.h"

#include <algorithm>
#include <iterator>

#include "date_expression.h"
#include "number_names.h"
#include "numbers.h"
#include "pattern_checks.h"
#include "phone_forms.h"

namespace orvan::redact {

namespace {

constexpr PatternRow rows[] = {
    {PatternId::PhoneNumbers, "phoneNumbers", "Phone Numbers"},
    {PatternId::CreditCards, "creditCards", "Credit Cards"},
    {PatternId::SocialSecurityNumbers, "socialSecurityNumbers", "Social Security Numbers"},
    {PatternId::EmailAddresses, "emailAddresses", "Email Addresses"},
    {PatternId::Dates, "dates", "Dates"},
    {PatternId::Jmbg, "jmbg", "JMBG"},
};

// What can be told by its form alone.
struct Form {
    Expression expression;
    bool (*accept_text)(std::string_view match);
    bool (*accept_context)(std::string_view text, std::size_t begin, std::size_t end);
};

const Form& form_of(PatternId id) {
    static const Form social_security{Expression(R"(\d{3}[ \-]\d{2}[ \-]\d{4}|\d{9})"),
                                      accept_ssn_text, accept_ssn_context};
    static const Form address{
        Expression(R"([\p{L}0-9.!#$%&'*+/=?^_`{|}~\-]+@[\p{L}0-9\-]+(?:\.[\p{L}0-9\-]+)*)"
                   R"(\.\p{L}{2,24})"),
        accept_email_text, accept_email_context};
    static const Form date{Expression(date_expression()), accept_date_text, accept_date_context};
    // Also in its parts: the day of birth, the region, the number there and the check digit.
    static const Form citizen{Expression(R"(\d{2} ?\d{2} ?\d{3} ?\d{2} ?\d{3} ?\d|\d(?: \d){12})"),
                              accept_jmbg_text, accept_word_boundary};
    switch (id) {
        case PatternId::SocialSecurityNumbers:
            return social_security;
        case PatternId::EmailAddresses:
            return address;
        case PatternId::Jmbg:
            return citizen;
        default:
            return date;
    }
}

std::size_t next_character(std::string_view text, std::size_t at) {
    do {
        ++at;
    } while (at < text.size() && (text[at] & 0xC0) == 0x80);
    return at;
}

std::vector<PatternMatch> find_form(const Form& form, std::string_view text) {
    std::string line(text);
    std::ranges::replace_if(
        line, [](char c) { return c == '\n' || c == '\v'; }, ' ');
    std::vector<PatternMatch> matches;
    for (std::size_t from = 0; from < line.size();) {
        const PatternMatch match = form.expression.find(line, from);
        const auto [begin, end] = match;
        if (end == 0) break;
        // One sign may part two of a kind.
        const bool is_next = !matches.empty() && matches.back().end + 1 == begin;
        const std::size_t first = is_next ? begin : 0;
        const bool is_accepted =
            form.accept_context(std::string_view(line).substr(first), begin - first, end - first) &&
            form.accept_text(std::string_view(line).substr(begin, end - begin)) &&
            !numbers_lines(text, begin, end);
        if (is_accepted) matches.push_back(match);
        from = is_accepted ? end : next_character(line, begin);
    }
    return matches;
}

}  // namespace

std::span<const PatternRow> pattern_catalogue() {
    return rows;
}

bool knows_line_ends(PatternId id) {
    return id == PatternId::PhoneNumbers || id == PatternId::CreditCards;
}

std::vector<PatternMatch> find_pattern(PatternId id, std::string_view text,
                                       const HeadingOf& heading_of) {
    if (!knows_line_ends(id)) {
        std::vector<PatternMatch> matches = find_form(form_of(id), text);
        if (id == PatternId::SocialSecurityNumbers)
            std::erase_if(matches, [&](const PatternMatch& match) {
                return is_named_otherwise(id, text, match, heading_of, false);
            });
        return matches;
    }
    Numbers numbers = read_numbers(text, find_form(form_of(PatternId::Dates), text));
    if (id == PatternId::CreditCards) return std::move(numbers.cards);
    std::erase_if(numbers.phones, [&](const PatternMatch& match) {
        const std::string_view phone = text.substr(match.begin, match.end - match.begin);
        const bool is_grouped = phone.find_first_not_of("0123456789") != phone.npos;
        return !(is_dialled(phone) && is_grouped) &&
               is_named_otherwise(id, text, match, heading_of,
                                  is_dialled(phone) || is_local_phone(phone));
    });
    return std::move(numbers.phones);
}

}  // namespace orvan::redact

#include "patterns.h"

#include <algorithm>
#include <cctype>

#include "date_expression.h"
#include "digit_runs.h"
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
    bool (*accepts)(std::string_view text, const PatternMatch& match);
    bool may_spread = true;  // over figures that may be those of a table
};

const Form& form_of(PatternId id) {
    static const std::string word_begin = R"((?<![\p{L}\p{N}]))", word_end = R"((?![\p{L}\p{N}]))";
    static const Form social_security{
        Expression(
            R"((?<![\p{L}\p{N}+\-/])(?:\d{3}[ \-]\d{2}[ \-]\d{4}|(?:(?<!\d )|(?<=(?<!\d)\d{9} ))\d{9}))" +
            word_end),
        accept_ssn, false};
    static const Form address{
        Expression(R"((?<![\p{L}\p{N}.!#$%&'’*+=?^_`{|}~\-])(?!/)[\p{L}0-9.!#$%&'’*+/=?^_`{|}~\-]+)"
                   R"(@[\p{L}0-9\-]+(?:\.[\p{L}0-9\-]+)*\.\p{L}{2,24})" +
                   word_end),
        [](std::string_view, const PatternMatch&) { return true; }};
    static const Form date{Expression(word_begin + "(?:" + date_expression() + R"()(?!\d))"),
                           accept_date};
    // Also in its parts: the day of birth, the region, the number there and the check digit.
    static const Form citizen{
        Expression(word_begin + R"((?:\d{2} ?\d{2} ?\d{3} ?\d{2} ?\d{3} ?\d|\d(?: \d){12}))" +
                   word_end),
        [](std::string_view text, const PatternMatch& match) {
            return is_citizen(text.substr(match.begin, match.end - match.begin));
        }};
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

std::vector<PatternMatch> find_form(const Form& form, std::string_view text) {
    std::string line(text);
    std::ranges::replace_if(
        line, [&](char c) { return c == '\n' || (form.may_spread && (c == '\v' || c == '\f')); },
        ' ');
    // "17.09." and below it "8689 9855", "5. May" and below it "12"
    const auto ends_in_other = [&](const PatternMatch& match) {
        static const Expression no_year(
            R"([\n\f](?!19|20)\d{4}\z|\A\d\d?\D.*\p{L}\.?[\n\v\f]\d\d\z)");
        return no_year.find(text.substr(match.begin, match.end - match.begin), 0).end > 0;
    };
    std::vector<PatternMatch> matches;
    PatternMatch match = form.expression.find(line, 0);
    while (match.end > 0) {
        const bool is_accepted = form.accepts(line, match) &&
                                 !numbers_lines(text, match.begin, match.end) &&
                                 !ends_in_other(match);
        if (is_accepted) matches.push_back(match);
        std::size_t next = is_accepted ? match.end : match.begin + 1;
        while (next < line.size() && (line[next] & 0xC0) == 0x80)
            ++next;  // within a letter
        match = form.expression.find(line, next);
    }
    return matches;
}

// The page is asked only where a number stands for itself: a heading names no part of a sentence.
// `is_sure`: what looks like nothing else is something else in a list that says so only.
NumberName name_of(PatternId id, std::string_view text, const PatternMatch& number,
                   const HeadingsOf& headings_of, bool is_sure) {
    std::string_view before = text.substr(0, number.begin);
    before.remove_prefix(before.rfind('\f') + 1);
    // "Steuer-ID: 86 095 742 719", "Sendungsnummer 00340 4341 6109 5550 184": their ends look like
    // phone numbers.
    static const Expression short_group(R"((?<!\d)(?<!\d )\d{1,2}[ \n]\z)"),
        groups(R"((?<!\d)(?:\d+ )+\z)");
    const bool may_be_end = !is_dialled(text.substr(number.begin, number.end - number.begin));
    const PatternMatch first = (may_be_end ? groups : short_group).find(before, 0);
    if (first.end > 0) before = before.substr(0, first.begin);
    // "INC-20240312", "abs/2002.08909"
    const bool is_of_code = before.size() > 1 && (before.back() == '-' || before.back() == '/') &&
                            static_cast<unsigned char>(before[before.size() - 2]) >= 'A';
    constexpr std::size_t of_sentence = 4, of_heading = 10;  // words
    NumberName name = name_of_number(before, id, of_sentence);
    if (name == NumberName::None && is_of_code)
        name = may_be_end ? NumberName::Other : NumberName::Number;
    static const Expression word(R"(\p{L}{3})");
    if (name >= NumberName::Other || word.find(before, 0).end > 0) return name;
    const std::string_view behind = text.substr(number.end);
    if (is_sure && word.find(behind.substr(0, behind.find('\f')), 0).end > 0) return name;
    const auto [above, left, heads_list] = headings_of(number.begin);
    if (!is_sure) name = std::max(name, name_of_number(left, id, of_heading));
    if (!is_sure || heads_list) name = std::max(name, name_of_number(above, id, of_heading));
    return name;
}

// ".4186876", but "Tel.3248557"
bool is_fraction(std::string_view text, std::size_t digits) {
    if (digits == 0 || text[digits - 1] != '.') return false;
    const char before = digits > 1 ? text[digits - 2] : ' ';
    return before >= 0 && std::isalpha(static_cast<unsigned char>(before)) == 0;
}

}  // namespace

std::span<const PatternRow> pattern_catalogue() {
    return rows;
}

bool knows_line_ends(PatternId id) {
    return id == PatternId::PhoneNumbers || id == PatternId::CreditCards;
}

PatternMatches find_pattern(PatternId id, std::string_view text, const HeadingsOf& headings_of) {
    if (!knows_line_ends(id)) {
        std::vector<PatternMatch> matches = find_form(form_of(id), text);
        if (id == PatternId::SocialSecurityNumbers)
            std::erase_if(matches, [&](const PatternMatch& match) {
                const NumberName name = name_of(id, text, match, headings_of, false);
                return name == NumberName::Number || name == NumberName::Other;
            });
        return {std::move(matches), {}};
    }
    Numbers numbers = read_numbers(text, find_form(form_of(PatternId::Dates), text));
    if (id == PatternId::CreditCards)
        return {std::move(numbers.cards), std::move(numbers.accounts)};
    std::erase_if(numbers.phones, [&](const PatternMatch& match) {
        const std::string_view phone = text.substr(match.begin, match.end - match.begin);
        if (phone.starts_with('+') || phone.starts_with('(')) return false;
        const bool is_in_one = phone.find_first_not_of("0123456789") == phone.npos;
        if (is_in_one && is_fraction(text, match.begin)) return true;
        const bool is_sure = !is_in_one && is_surely_phone(phone) && has_usual_length(phone);
        const NumberName name = name_of(id, text, match, headings_of, is_sure);
        if (name == NumberName::Sought) return false;
        const bool looks_like_it = is_dialled(phone) || is_local_phone(phone);
        return name == NumberName::Other || needs_name(phone) ||
               (name >= NumberName::Number && !looks_like_it) ||
               (name == NumberName::Account && is_in_one);
    });
    add_further_phones(text, numbers.phones);
    return {std::move(numbers.phones), std::move(numbers.accounts)};
}

}  // namespace orvan::redact

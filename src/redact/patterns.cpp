/*
 * Finds one kind of personal data in a text and returns the byte ranges of its matches. For kinds
 * told by form, find_form lets an expression propose candidates, and checks of the candidate and
 * its surroundings decide. Phone and card numbers come from read_numbers instead, which is handed
 * the dates found in the same text. Social security numbers and phones are then dropped where
 * name_of learns, from the words before them or from headings, that they are something else.
 */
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

// Each expression is compiled once, at the first call, and the reference stays valid from then on.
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
        // Phones and cards would land here too, but find_pattern sends neither of them this way.
        default:
            return date;
    }
}

// Steps over UTF-8 continuation bytes, 10xxxxxx, as Expression::find must not start within a
// character: from the first byte of "é" it goes on by two.
std::size_t next_character(std::string_view text, std::size_t at) {
    do {
        ++at;
    } while (at < text.size() && (text[at] & 0xC0) == 0x80);
    return at;
}

std::vector<PatternMatch> find_form(const Form& form, std::string_view text) {
    std::string line(text);
    // One byte takes the place of one byte, so positions in `line` hold for `text` as well.
    std::ranges::replace_if(
        line, [](char c) { return c == '\n' || c == '\v'; }, ' ');
    std::vector<PatternMatch> matches;
    for (std::size_t from = 0; from < line.size();) {
        const PatternMatch match = form.expression.find(line, from);
        const auto [begin, end] = match;
        if (end == 0) break;
        // One sign may part two of a kind.
        const bool is_next = !matches.empty() && matches.back().end + 1 == begin;
        // With an accepted match at 0 to 10 and this one at 11, the context begins at 11, so the
        // sign between them doesn't count against the second.
        const std::size_t first = is_next ? begin : 0;
        const bool is_accepted =
            form.accept_context(std::string_view(line).substr(first), begin - first, end - first) &&
            form.accept_text(std::string_view(line).substr(begin, end - begin)) &&
            !numbers_lines(text, begin, end);
        if (is_accepted) matches.push_back(match);
        // A refused candidate gives up its first character only, as a good one may begin within
        // it. Accepted ones are passed whole, so matches come in order and don't overlap.
        from = is_accepted ? end : next_character(line, begin);
    }
    return matches;
}

// The page is asked only where the text itself says nothing.
NumberName name_of(PatternId id, std::string_view text, const PatternMatch& number,
                   const HeadingsOf& headings_of) {
    std::string_view before = text.substr(0, number.begin);
    // Without such a sign find_last_of gives npos, and npos + 1 is 0, so nothing is cut off.
    before.remove_prefix(before.find_last_of("\v\f") + 1);
    // "INC-20240312", "abs/2002.08909"
    const bool is_of_code = before.size() > 1 && (before.back() == '-' || before.back() == '/') &&
                            static_cast<unsigned char>(before[before.size() - 2]) >= 'A';
    constexpr std::size_t of_sentence = 3, of_heading = 10;  // words
    NumberName name = name_of_number(before, id, of_sentence);
    if (name == NumberName::None && is_of_code) name = NumberName::Number;
    // This and std::max below rely on the order of the enumerators in NumberName: from Other on,
    // headings_of isn't called.
    if (name >= NumberName::Other) return name;
    for (const std::string& heading : headings_of(number.begin))
        name = std::max(name, name_of_number(heading, id, of_heading));
    return name;
}

}  // namespace

std::span<const PatternRow> pattern_catalogue() {
    return rows;
}

bool knows_line_ends(PatternId id) {
    return id == PatternId::PhoneNumbers || id == PatternId::CreditCards;
}

std::vector<PatternMatch> find_pattern(PatternId id, std::string_view text,
                                       const HeadingsOf& headings_of) {
    if (!knows_line_ends(id)) {
        std::vector<PatternMatch> matches = find_form(form_of(id), text);
        if (id == PatternId::SocialSecurityNumbers)
            std::erase_if(matches, [&](const PatternMatch& match) {
                // Only Number and Other speak against it; a number without a name stays.
                const NumberName name = name_of(id, text, match, headings_of);
                return name == NumberName::Number || name == NumberName::Other;
            });
        return matches;
    }
    Numbers numbers = read_numbers(text, find_form(form_of(PatternId::Dates), text));
    // A member isn't moved by a plain return, so without std::move the matches would be copied.
    if (id == PatternId::CreditCards) return std::move(numbers.cards);
    std::erase_if(numbers.phones, [&](const PatternMatch& match) {
        const std::string_view phone = text.substr(match.begin, match.end - match.begin);
        if (phone.starts_with('+') || phone.starts_with('(')) return false;
        const NumberName name = name_of(id, text, match, headings_of);
        const bool looks_like_it = is_dialled(phone) || is_local_phone(phone);
        // Other drops the match whatever its form, Number only where the form isn't that of a
        // phone: "555-0199" outlives a mere Number, since it is a local one.
        return name == NumberName::Other || (name == NumberName::Number && !looks_like_it);
    });
    return std::move(numbers.phones);
}

}  // namespace orvan::redact

#include "patterns.h"

#define PCRE2_CODE_UNIT_WIDTH 8
#include <pcre2.h>

#include <array>
#include <memory>
#include <stdexcept>

#include "base/app_error.h"
#include "date_expression.h"
#include "number_names.h"
#include "pattern_checks.h"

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

// Called from abroad: "+33 1 23 45 67 89", "+49 (0)221 / 12345-0", "00381 11 3248-555",
// "+44(0)1632960001".
const std::string foreign_phone =
    R"((?:\+ ?|00)\d{1,3}[ .\-/]{0,3}(?:(?:\(0\) ?)?(?:\(\d{1,5}\)|\d{1,5})(?: ?[/\-] ?|[ .])\d{2,8}|)"
    R"(\(0\) ?\d{6,12})(?:[ .\-/]\d{2,8}){0,4}(?:-\d{1,4})?)";
// Called within the country: "0221 / 12 34 56", "011 - 3248 555", "0221 12345-0".
const std::string home_phone =
    R"((?:\(0\d{1,4}\)|0\d{1,4})(?: ?[/\-] ?| )\d{2,8}(?:[ .\-/]\d{2,8}){0,4}(?:-\d{1,4})?)";

// "064 / 123 - 4567", "011 3 248 555".
const std::string wide_home_phone =
    R"(0\d{1,3} ?[ /\-] ?(?:\d{2,4} - \d{2,4}|\d[ .\-]\d{3}[ .\-]\d{3})(?! ?\d))";

// Called from one part of North America to another: "1-800-555-0199", "1 (800) 555-0199".
const std::string american_phone =
    R"(1[ .\-]?(?:\([2-9]\d\d\)[ .\-]?|[2-9]\d\d[ .\-])[2-9]\d\d[ .\-]\d{4})";

// In the order of the rows.
std::array<std::string, std::size(rows)> expressions() {
    return {
        foreign_phone + "|" + wide_home_phone + "|" + home_phone + "|" + american_phone +
            R"(|(?:\+\d{1,3}[ .\-]?)?(?:\(\d{1,4}\)[ .\-]?|\d{2,4}[ .\-/])\d{2,8}(?:[ .\-/]\d{2,8}){0,3})"
            R"(|(?:\+\d{1,3}[ .\-]?)?\d{7,15})",
        R"(\d{4,6}(?:[ .\-]\d{2,6}){1,4}|\d{13,19})",
        R"(\d{3}[ \-]\d{2}[ \-]\d{4}|\d{9})",
        R"([\p{L}0-9.!#$%&'*+/=?^_`{|}~\-]+@[\p{L}0-9\-]+(?:\.[\p{L}0-9\-]+)*\.\p{L}{2,24})",
        date_expression(),
        R"(\d{13})",
    };
}

class Expression {
  public:
    explicit Expression(const std::string& text) {
        int error = 0;
        PCRE2_SIZE place = 0;
        code_.reset(::pcre2_compile(reinterpret_cast<PCRE2_SPTR>(text.data()), text.size(),
                                    PCRE2_UTF | PCRE2_UCP, &error, &place, nullptr));
        if (!code_) throw std::logic_error("a pattern does not compile");
        ::pcre2_jit_compile(code_.get(), PCRE2_JIT_COMPLETE);  // else it is only slower
    }

    // The first match from `from` on; `end` is 0 when there is none.
    PatternMatch find(std::string_view text, std::size_t from) const {
        const std::unique_ptr<pcre2_match_data, void (*)(pcre2_match_data*)> result(
            ::pcre2_match_data_create(1, nullptr), ::pcre2_match_data_free);
        if (!result) throw std::bad_alloc();
        const int found =
            ::pcre2_match(code_.get(), reinterpret_cast<PCRE2_SPTR>(text.data()), text.size(), from,
                          from == 0 ? 0 : PCRE2_NO_UTF_CHECK, result.get(), nullptr);
        if (found == PCRE2_ERROR_NOMATCH) return {};
        if (found < 0) throw AppError("The text of this document could not be searched.");
        const PCRE2_SIZE* ends = ::pcre2_get_ovector_pointer(result.get());
        return {ends[0], ends[1]};
    }

  private:
    struct Free {
        void operator()(pcre2_code* code) const { ::pcre2_code_free(code); }
    };
    std::unique_ptr<pcre2_code, Free> code_;
};

const Expression& expression_of(PatternId id) {
    static const auto all = [] {
        std::vector<Expression> compiled;
        for (const std::string& text : expressions())
            compiled.emplace_back(text);
        return compiled;
    }();
    return all[static_cast<std::size_t>(id)];
}

// What is a date is no phone number, nor is one with the time behind it.
bool accept_phone_text(std::string_view match) {
    if (!has_digits_of_phone(match) || ends_in_a_year(match) || is_ip_address(match)) return false;
    if (match.size() == jmbg_digits && accept_jmbg_text(match)) return false;
    const PatternMatch date = expression_of(PatternId::Dates).find(match, 0);
    const bool is_whole = date.end == match.size();
    const bool has_time = date.end > 8 && date.end < match.size() && match[date.end] == ' ';
    const bool is_date = date.begin == 0 && (is_whole || has_time);
    return !is_date || !accept_date_text(match.substr(0, date.end));
}

struct Checks {
    bool (*accept_text)(std::string_view match);
    bool (*accept_context)(std::string_view text, std::size_t begin, std::size_t end);
};

constexpr Checks checks[] = {
    {accept_phone_text, accept_phone_context}, {accept_card_text, accept_card_context},
    {accept_ssn_text, accept_ssn_context},     {accept_email_text, accept_email_context},
    {accept_date_text, accept_date_context},   {accept_jmbg_text, accept_word_boundary},
};

std::size_t next_character(std::string_view text, std::size_t at) {
    do {
        ++at;
    } while (at < text.size() && (text[at] & 0xC0) == 0x80);
    return at;
}

// In a list, the next phone number may stand right behind a blank, and so may a date or an amount.
std::size_t end_of_phone(std::string_view text, PatternMatch match, std::string_view heading) {
    constexpr std::size_t most_usual_digits = 13;
    for (std::size_t at = match.begin; at < match.end; ++at) {
        if (text[at] != ' ') continue;
        const std::string_view before = text.substr(match.begin, at - match.begin);
        const std::string_view next = text.substr(at + 1, match.end - at - 1);
        const bool are_two = count_digits(before) >= fewest_phone_digits && is_dialled(next) &&
                             count_digits(next) >= fewest_phone_digits;
        if (are_two) match.end = at;
    }
    const std::string_view whole = text.substr(match.begin, match.end - match.begin);
    const bool is_grouped = whole.find_first_not_of("0123456789") != whole.npos;
    const bool is_sure = is_dialled(whole) && is_grouped;
    if (!is_sure && is_named_otherwise(PatternId::PhoneNumbers, text.substr(0, match.begin),
                                       heading, is_dialled(whole) || is_local_phone(whole)))
        return 0;
    std::size_t longest = 0;
    for (std::size_t end = match.end; end > match.begin;) {
        const std::string_view found = text.substr(match.begin, end - match.begin);
        if (accept_phone_context(text, match.begin, end) && accept_phone_text(found)) {
            if (longest == 0) longest = end;
            if (found.starts_with("00") || count_digits(found) <= most_usual_digits) return end;
        }
        const std::size_t blank = found.rfind(' ');
        if (!is_dialled(found) || blank == found.npos) break;
        end = match.begin + blank;
    }
    return longest;
}

// Behind a card's number, the day on which it ends or an amount may stand.
std::size_t end_of_card(std::string_view text, PatternMatch match) {
    constexpr std::size_t fewest_usual_digits = 15, most_usual_digits = 16;
    std::size_t longest = 0;
    for (std::size_t end = match.end; end > match.begin;) {
        const std::string_view found = text.substr(match.begin, end - match.begin);
        const std::size_t digits = count_digits(found);
        const bool is_usual = digits >= fewest_usual_digits && digits <= most_usual_digits;
        if ((is_usual || end == match.end) && accept_card_context(text, match.begin, end) &&
            accept_card_text(found)) {
            if (is_usual) return end;
            longest = end;
        }
        const std::size_t separator = found.find_last_of(" .-");
        if (separator == found.npos) break;
        end = match.begin + separator;
    }
    return longest;
}

// Where what was found ends; 0 when it is nothing.
std::size_t accepted_end(PatternId id, std::string_view text, const PatternMatch& match,
                         std::string_view heading) {
    if (id == PatternId::PhoneNumbers) return end_of_phone(text, match, heading);
    if (id == PatternId::CreditCards) return end_of_card(text, match);
    const auto& [accept_text, accept_context] = checks[static_cast<std::size_t>(id)];
    const std::string_view found = text.substr(match.begin, match.end - match.begin);
    const bool is_accepted = accept_context(text, match.begin, match.end) && accept_text(found);
    const bool is_other = id == PatternId::SocialSecurityNumbers &&
                          is_named_otherwise(id, text.substr(0, match.begin), heading, false);
    return is_accepted && !is_other ? match.end : 0;
}

}  // namespace

std::span<const PatternRow> pattern_catalogue() {
    return rows;
}

std::vector<PatternMatch> find_pattern(PatternId id, std::string_view text,
                                       std::string_view heading) {
    const Expression& expression = expression_of(id);
    std::vector<PatternMatch> matches;
    for (std::size_t from = 0; from < text.size();) {
        const PatternMatch match = expression.find(text, from);
        if (match.end == 0) break;
        const std::size_t end = accepted_end(id, text, match, heading);
        if (end > 0) matches.push_back({match.begin, end});
        from = end > 0 ? end : next_character(text, match.begin);
    }
    return matches;
}

}  // namespace orvan::redact

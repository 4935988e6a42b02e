#include "patterns.h"

#define PCRE2_CODE_UNIT_WIDTH 8
#include <pcre2.h>

#include <array>
#include <memory>
#include <stdexcept>

#include "base/app_error.h"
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

const std::string months =
    "january|february|march|april|may|june|july|august|september|october|november|december|januar|"
    "februar|mart|maj|avgust|septembar|oktobar|novembar|decembar|jan|feb|mar|apr|jun|jul|aug|sept|"
    "sep|oct|nov|dec";

// In the order of the rows.
const std::array<std::string, std::size(rows)> expressions = {
    R"((?:\+\d{1,3}[ .\-]?)?(?:\(\d{1,4}\)[ .\-]?|\d{2,4}[ .\-/])\d{2,8}(?:[ .\-/]\d{2,8}){0,3}|)"
    R"((?:\+\d{1,3}[ .\-]?)?\d{7,15})",
    R"(\d{4,6}(?:[ .\-]\d{2,6}){1,4}|\d{13,19})",
    R"(\d{3}[ \-]\d{2}[ \-]\d{4}|\d{9})",
    R"([A-Za-z0-9.!#$%&'*+/=?^_`{|}~\-]+@[A-Za-z0-9\-]+(?:\.[A-Za-z0-9\-]+)*\.[A-Za-z]{2,24})",
    R"((?i)\d{4}[./\-]\d{1,2}[./\-]\d{1,2}|\d{1,2}[./\-]\d{1,2}[./\-]\d{2,4}|(?:)" + months +
        R"()\.?[\s.\-/]+\d{1,2}(?:st|nd|rd|th)?,?[\s.\-/]+\d{2,4}|\d{1,2}[\s.\-/]+(?:)" + months +
        R"()\.?,?[\s.\-/]+\d{2,4})",
    R"(\d{13})",
};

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
        for (const std::string& text : expressions)
            compiled.emplace_back(text);
        return compiled;
    }();
    return all[static_cast<std::size_t>(id)];
}

// What is a date is no phone number.
bool accept_phone_text(std::string_view match) {
    if (!has_digits_of_phone(match)) return false;
    const PatternMatch date = expression_of(PatternId::Dates).find(match, 0);
    const bool is_date = date.begin == 0 && date.end == match.size();
    return !is_date || !accept_date_text(match);
}

struct Checks {
    bool (*accept_text)(std::string_view match);
    bool (*accept_context)(std::string_view text, std::size_t begin, std::size_t end);
};

constexpr Checks checks[] = {
    {accept_phone_text, accept_phone_context}, {accept_card_text, accept_word_boundary},
    {accept_ssn_text, accept_word_boundary},   {accept_email_text, accept_email_context},
    {accept_date_text, accept_date_context},   {accept_jmbg_text, accept_word_boundary},
};

std::size_t next_character(std::string_view text, std::size_t at) {
    do {
        ++at;
    } while (at < text.size() && (text[at] & 0xC0) == 0x80);
    return at;
}

}  // namespace

std::span<const PatternRow> pattern_catalogue() {
    return rows;
}

std::vector<PatternMatch> find_pattern(PatternId id, std::string_view text) {
    const Expression& expression = expression_of(id);
    const auto& [accept_text, accept_context] = checks[static_cast<std::size_t>(id)];
    std::vector<PatternMatch> matches;
    for (std::size_t from = 0; from < text.size();) {
        const PatternMatch match = expression.find(text, from);
        if (match.end == 0) break;
        const std::string_view found = text.substr(match.begin, match.end - match.begin);
        if (accept_context(text, match.begin, match.end) && accept_text(found)) {
            matches.push_back(match);
            from = match.end;
        } else {
            from = next_character(text, match.begin);
        }
    }
    return matches;
}

}  // namespace orvan::redact

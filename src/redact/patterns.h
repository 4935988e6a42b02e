#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace orvan::redact {

// Kinds of personal data that can be looked for.
enum class PatternId : std::uint8_t {
    PhoneNumbers,
    CreditCards,
    SocialSecurityNumbers,
    EmailAddresses,
    Dates,
    Jmbg,  // the Serbian number of each citizen
};

struct PatternRow {
    PatternId id;
    const char* name;  // "phoneNumbers"
    const char* display_name;
};

std::span<const PatternRow> pattern_catalogue();

struct PatternMatch {
    std::size_t begin = 0;  // bytes of the text
    std::size_t end = 0;
};

// Everything in the text that looks like it and can be it: a card number whose check digit is
// wrong is none. Throws AppError when the search can't be brought to its end, as a match that was
// missed would leak. `heading` is what a table calls the text, if it stands in one.
std::vector<PatternMatch> find_pattern(PatternId id, std::string_view text,
                                       std::string_view heading = {});

}  // namespace orvan::redact

#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "expression.h"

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

// What a table calls one of its texts: the nearest words above it and on its left.
struct TableHeadings {
    std::string above, left;
    bool heads_list = false;  // the one above has several values below it
};

// What the page calls a place in the text, as tables do: beside it and above.
using HeadingsOf = std::function<TableHeadings(std::size_t place)>;

struct PatternMatches {
    std::vector<PatternMatch> sought;
    std::vector<PatternMatch> others;  // whose parts could pass for it
};

// Everything in the text that looks like it and can be it: a card number whose check digit is
// wrong is none. Lines end as in a ReadText. Throws AppError when the search can't be brought to
// its end, as a match that was missed would leak.
PatternMatches find_pattern(PatternId id, std::string_view text, const HeadingsOf& headings_of);

// Whether it is found also where the end of a line breaks a word of it. For others, such ends are
// to be left out.
bool knows_line_ends(PatternId id);

}  // namespace orvan::redact

/*
 * Splits a text into its groups of ASCII digits and offers small tests on digits and years. A
 * group whose value doesn't fit leaves a length but no value, so the same index in `values` and
 * `lengths` may mean different groups.
 */
#include "digit_runs.h"

#include <algorithm>

#include "base/numbers.h"

namespace orvan::redact {

DigitRuns digit_runs(std::string_view text) {
    DigitRuns runs;
    for (std::size_t at = 0; at < text.size(); ++at) {
        if (!is_digit(text[at])) continue;
        std::size_t end = at;
        while (end < text.size() && is_digit(text[end]))
            ++end;
        runs.lengths.push_back(end - at);
        if (const auto value = parse_number<std::uint32_t>(text.substr(at, end - at))) {
            runs.values.push_back(*value);
        }
        // `end` is no digit or the end of the text, so the loop may step over it.
        at = end;
    }
    return runs;
}

std::size_t count_digits(std::string_view text) {
    return static_cast<std::size_t>(std::ranges::count_if(text, is_digit));
}

std::string form_of(std::string_view number) {
    std::string form(number);
    std::ranges::replace_if(form, is_digit, '0');
    return form;
}

bool is_year(std::uint32_t value) {
    return value >= 1900 && value < 2100;
}

}  // namespace orvan::redact

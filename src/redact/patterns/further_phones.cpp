/*
 * Looks behind each phone number for what belongs to it. An extension lengthens the number, while
 * another one behind a joining sign or word becomes a match of its own, if it repeats the form of
 * the first one's end. Added matches go to the back of the list, so it need not be in the order of
 * the text afterwards.
 */
#include "further_phones.h"

#include <algorithm>
#include <string>

#include "digit_runs.h"

namespace orvan::redact {

namespace {

// How many bytes of `next` are written as the phone number ends: "-85" behind "555 01 84".
std::size_t length_of_other_end(std::string_view phone, std::string_view next) {
    constexpr std::size_t fewest_digits = 6, longest_extension = 5;
    // Longer ends are tried first. For "555 01 84" and "-85", the end " 84" has the form " 00",
    // its sign is turned to "-", and "-00" fits, which gives 3 bytes.
    for (std::size_t at = 1; at < phone.size(); ++at) {
        std::string end = form_of(phone.substr(at));
        const bool is_extension =
            !is_digit(end[0]) && end.find_last_not_of('0') == 0 && end.size() <= longest_extension;
        const bool is_number =
            is_digit(end[0]) && !is_digit(phone[at - 1]) && count_digits(end) >= fewest_digits;
        if (is_extension) end[0] = '-';
        // "-85" isn't taken out of "-853".
        const bool goes_on = end.size() < next.size() && is_digit(next[end.size()]);
        if ((is_extension || is_number) && !goes_on && form_of(next.substr(0, end.size())) == end)
            return end.size();
    }
    return 0;
}

}  // namespace

void add_further_phones(std::string_view text, std::vector<PatternMatch>& phones) {
    static const Expression extension(
        R"((?i)\A,? ?(?:ext\.?|extension|x|durchwahl|dw\.?|poste|interno|int\.|lokal|lok\.) ?)"
        R"(\d{1,5}(?!\d))");
    static const Expression joint(
        R"((?i)\A ?(?:[,/]|bis|do|to|a|und|oder|and|or|i|ili|et|ou|e|o)(?: ?(?:Tele)?fax:?)? ?)"
        R"((?=-?\d))");
    std::string line(text);
    std::ranges::replace_if(
        line, [](char c) { return c >= '\n' && c <= '\f'; }, ' ');
    const std::string_view plain = line;
    const auto is_free = [&](const PatternMatch& place) {
        return std::ranges::none_of(phones, [&](const PatternMatch& phone) {
            return phone.begin < place.end && place.begin < phone.end;
        });
    };
    // The size is read anew each time, so added numbers get their turn, for an extension of their
    // own.
    for (std::size_t i = 0; i < phones.size(); ++i) {
        // A copy, as push_back may move the elements.
        const PatternMatch phone = phones[i];
        const std::string_view behind = plain.substr(phone.end);
        // Without an extension find gives an `end` of 0, `own` is empty and the phone keeps its
        // end.
        const PatternMatch own{phone.end, phone.end + extension.find(behind, 0).end};
        if (is_free(own)) phones[i].end = own.end;
        const std::size_t begin = joint.find(behind, 0).end;
        const std::size_t length = length_of_other_end(
            plain.substr(phone.begin, phone.end - phone.begin), behind.substr(begin));
        const PatternMatch further{phone.end + begin, phone.end + begin + length};
        if (begin > 0 && length > 0 && is_free(further)) phones.push_back(further);
    }
}

}  // namespace orvan::redact

/*
 * Decides whether the last word of a line and the beginning of the next are two parts of one
 * address. After pairs that can't be one are ruled out, is_unfinished gives a sure yes and
 * is_whole a sure no; how the line is set decides the rest. Both helpers read the front of `rest`,
 * so the check for empty parts has to come first.
 */
#include "broken_addresses.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <iterator>
#include <string>

#include "pdf/text/letters/folding.h"

namespace orvan::redact {

namespace {

bool is_sign(char32_t c) {
    return !u_isalnum(static_cast<UChar32>(c));
}

bool is_domain(std::u32string_view name) {
    static constexpr std::u32string_view known[] = {U"com", U"org",  U"net", U"edu",
                                                    U"gov", U"info", U"biz", U"example"};
    const bool is_country = name.size() == 2 && u_isalpha(static_cast<UChar32>(name[1]));
    return is_country || std::ranges::find(known, name) != std::end(known);
}

// "ana@", "ana.kos@mail", "ana@mail.": the next line can only go on with it, here or with "@" and
// ".rs".
bool is_unfinished(std::u32string_view begun, std::u32string_view rest) {
    if (rest.front() == U'@' || rest.front() == U'.') return true;
    const std::size_t sign = begun.find(U'@');
    if (sign == begun.npos || sign == 0) return false;
    const std::size_t point = begun.rfind(U'.');
    // The last point of "ana.kos@mail" stands before the "@", so the domain still lacks its
    // ending.
    if (point == begun.npos || point < sign) return true;
    if (point + 1 < begun.size()) return false;
    const std::size_t before = begun.find_last_of(U"@.", point - 1);
    return !is_domain(begun.substr(before + 1, point - before - 1)) &&
           is_domain(rest.substr(0, rest.find_first_of(U".,;:)>")));
}

// "ana@kos.rs", with a word below it that is no part of an address.
bool is_whole(std::u32string_view begun, std::u32string_view rest) {
    const bool begins_sentence = u_isupper(static_cast<UChar32>(rest.front()));
    const std::size_t sign = begun.find(U'@');
    if (sign != begun.npos && begins_sentence) return true;
    if (begun.ends_with(U'.')) begun.remove_suffix(1);
    const std::size_t point = begun.rfind(U'.');
    const std::size_t next_point = std::min(rest.find(U'.'), rest.size());
    // Without "@" `sign` is npos and the test fails as well. A point within `rest` means that more
    // of a domain may follow.
    if (sign >= point || next_point + 1 < rest.size()) return false;
    const std::u32string domain(begun.substr(point + 1));
    return is_domain(domain) &&
           (domain.size() > 2 || !is_domain(domain + std::u32string(rest.substr(0, next_point))));
}

}  // namespace

bool is_broken_address(std::u32string_view begun, std::u32string_view rest, const WordEnd& end) {
    if (begun.empty() || rest.empty()) return false;
    const bool are_two = begun.find(U'@') != begun.npos && rest.find(U'@') != rest.npos;
    if (are_two || rest.starts_with(U"www.") || rest.starts_with(U"http")) return false;
    if (is_unfinished(begun, rest)) return true;
    if (is_whole(begun, rest) || (begun.back() == U'.' && !end.begins_line)) return false;
    // A word alone in its line was broken for want of room or at a hyphen; behind other words, a
    // sign has to stand at the break and the sentence has to flow on.
    return end.begins_line ? end.is_full || pdf::is_hyphen(begun.back())
                           : end.flows_on && (is_sign(begun.back()) || is_sign(rest.front()));
}

}  // namespace orvan::redact

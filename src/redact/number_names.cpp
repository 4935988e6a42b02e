#include "number_names.h"

#include <algorithm>
#include <span>
#include <string>
#include <vector>

#include "spelling.h"

namespace orvan::redact {

namespace {

using WordList = std::span<const std::u32string_view>;

// As spell_query() spells them, so that Serbian ones are written once.

// What phone numbers are called; each may go on: "Telefonnummer".
constexpr std::u32string_view phones[] = {
    U"tel",   U"phone",   U"mob",   U"cell",    U"fax",     U"faks",      U"handy",   U"gsm",
    U"call",  U"ruf",     U"sms",   U"viber",   U"pozov",   U"zov",       U"kontakt", U"contact",
    U"anruf", U"ruckruf", U"appel", U"joindre", U"hotline", U"durchwahl", U"lokal",   U"whatsapp"};
constexpr std::u32string_view social_security[] = {U"social", U"ssn"};

// These name a number of their own.
constexpr std::u32string_view registered[] = {
    U"pib",     U"mb",       U"maticni", U"maticnog", U"jmbg",  U"lk",       U"licna",
    U"licne",   U"lbo",      U"pasos",   U"pasosa",   U"id",    U"ip",       U"vat",
    U"ust",     U"uid",      U"tva",     U"btw",      U"kvk",   U"hrb",      U"ahv",
    U"siret",   U"siren",    U"iban",    U"konto",    U"racun", U"racuna",   U"isbn",
    U"ausweis", U"passport", U"opu",     U"brojila",  U"#",     U"steuernr", U"partija"};

// These do right in front of it, where a phone number has other signs: "Invoice 1002345".
constexpr std::u32string_view papers[] = {
    U"invoice", U"rechnung", U"faktura", U"fakture", U"facture", U"factuur", U"order",
    U"auftrag", U"ticket",   U"mandat",  U"dossier", U"police",  U"polisa",  U"account",
    U"sifra",   U"sifre",    U"artikel", U"item",    U"predmet", U"ugovor",  U"bestellung"};
// And so do these, behind the name of anything, or at its end: "Kundennummer".
constexpr std::u32string_view numbers[] = {U"nummer", U"nr",    U"number", U"no", U"num",
                                           U"numero", U"broj",  U"broja",  U"br", U"n",
                                           U"code",   U"sifra", U"kod",    U"ref"};

bool is_letter(char32_t sign) {
    return (sign >= U'a' && sign <= U'z') || sign == U'#' || sign > 0xFF;
}

using Names = std::vector<std::u32string>;

template <typename Compare>
bool have(const Names& names, WordList words, const Compare& compare) {
    return std::ranges::any_of(names, [&](const std::u32string& name) {
        return std::ranges::any_of(words, [&](auto word) { return compare(name, word); });
    });
}

// The last words, without what stands before another number.
Names last_words(std::string_view text, std::size_t most_words) {
    constexpr std::size_t most_bytes = 80;
    std::size_t first = text.size() - std::min(text.size(), most_bytes);
    while (first < text.size() && (text[first] & 0xC0) == 0x80)
        ++first;
    Names words(1);
    for (const char32_t sign : spell_query(text.substr(first), false)) {
        if (sign & may_miss) continue;
        const char32_t code = without_flags(sign);
        const bool ends = code >= U'0' && code <= U'9';
        if (ends || code == U';' || code == U',') {
            words.assign(1, {});
        } else if (is_letter(code)) {
            words.back() += code;
        } else if (!words.back().empty()) {
            words.emplace_back();
        }
    }
    if (words.back().empty()) words.pop_back();
    if (words.size() > most_words)
        words.erase(words.begin(), words.end() - static_cast<std::ptrdiff_t>(most_words));
    return words;
}

}  // namespace

bool is_named_otherwise(PatternId sought, std::string_view text, const PatternMatch& number,
                        const HeadingOf& heading_of, bool looks_like_it) {
    constexpr std::size_t of_sentence = 3, of_heading = 10;
    std::string_view before = text.substr(0, number.begin);
    before.remove_prefix(before.find_last_of("\v\f") + 1);
    const bool begins_text = before.find_first_not_of(" \n") == before.npos;
    const Names names = begins_text ? last_words(heading_of(number.begin), of_heading)
                                    : last_words(before, of_sentence);
    const WordList own =
        sought == PatternId::PhoneNumbers ? WordList(phones) : WordList(social_security);
    const auto begins = [](std::u32string_view name, std::u32string_view word) {
        return name.starts_with(word);
    };
    const auto is_same = [](std::u32string_view name, std::u32string_view word) {
        return name == word;
    };
    const auto ends = [](std::u32string_view name, std::u32string_view word) {
        return name == word || (word.size() > 3 && name.ends_with(word));
    };
    if (have(names, own, begins)) return false;
    if (have(names, registered, is_same)) return true;
    if (looks_like_it) return false;
    // "INC-20240312".
    const bool is_of_code = before.size() > 1 && before.back() == '-' &&
                            static_cast<unsigned char>(before[before.size() - 2]) >= 'A';
    const Names last = begins_text || names.empty()
                           ? names
                           : Names{names.back()};  // a heading is a name as a whole
    return is_of_code || have(names, numbers, ends) || have(last, papers, is_same);
}

}  // namespace orvan::redact

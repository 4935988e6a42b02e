#include "number_names.h"

#include <algorithm>
#include <span>
#include <string>
#include <vector>

#include "spelling.h"

namespace orvan::redact {

namespace {

using WordList = std::span<const std::u32string_view>;

// As spell_query() spells them, so that Serbian ones are written once. All but the whole words may
// go on: "Telefonnummer", "računa".
constexpr std::u32string_view phones[] = {
    U"tel",     U"phone",   U"mob",       U"cell",    U"fax",     U"faks",  U"handy",
    U"gsm",     U"call",    U"ruf",       U"sms",     U"viber",   U"pozov", U"zov",
    U"kontakt", U"contact", U"anruf",     U"ruckruf", U"bel",     U"appel", U"port",
    U"joindre", U"hotline", U"durchwahl", U"lokal",   U"whatsapp"};
constexpr std::u32string_view social_security[] = {U"social", U"ssn"};

constexpr std::u32string_view numbers[] = {U"nummer", U"nr",   U"number", U"no", U"num",
                                           U"numero", U"broj", U"broja",  U"br", U"n",
                                           U"code",   U"kod",  U"ref"};
constexpr std::u32string_view whole_things[] = {U"pib", U"mb",  U"lk",  U"id",  U"ip",
                                                U"vat", U"ust", U"uid", U"tva", U"btw",
                                                U"kvk", U"hrb", U"lbo", U"ahv", U"#"};
constexpr std::u32string_view things[] = {
    U"maticn", U"jmbg",   U"licn",    U"pasos",   U"passport", U"ausweis", U"iban",     U"konto",
    U"racun",  U"partij", U"account", U"rechnun", U"faktur",   U"factur",  U"invoice",  U"order",
    U"bestel", U"auftr",  U"porudz",  U"ticket",  U"mandat",   U"kunden",  U"customer", U"klant",
    U"steuer", U"tax",    U"pores",   U"sire",    U"isbn",     U"seri",    U"sifr",     U"artik",
    U"polic",  U"polis",  U"dossier", U"akte",    U"predmet",  U"sertif",  U"employee"};

bool is_letter(char32_t sign) {
    return (sign >= U'a' && sign <= U'z') || sign == U'#' || sign > 0xFF;
}

// The last words, without what stands before another number.
std::vector<std::u32string> last_words(std::string_view text, std::size_t most_words) {
    constexpr std::size_t most_bytes = 80;
    std::size_t first = text.size() - std::min(text.size(), most_bytes);
    while (first < text.size() && (text[first] & 0xC0) == 0x80)
        ++first;
    std::vector<std::u32string> words(1);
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

bool is_named_otherwise(PatternId sought, std::string_view before, std::string_view heading,
                        bool is_dialled) {
    constexpr std::size_t of_sentence = 3, of_heading = 10;
    const bool begins_text = before.find_first_not_of(' ') == before.npos;
    const std::vector<std::u32string> words =
        begins_text ? last_words(heading, of_heading) : last_words(before, of_sentence);
    const auto have = [&](WordList known,
                          bool (*is_it)(const std::u32string&, std::u32string_view)) {
        return std::ranges::any_of(words, [&](const std::u32string& word) {
            return std::ranges::any_of(known, [&](auto other) { return is_it(word, other); });
        });
    };
    const auto begins = [](const std::u32string& word, std::u32string_view other) {
        return word.starts_with(other);
    };
    const auto is_same = [](const std::u32string& word, std::u32string_view other) {
        return word == other;
    };
    const auto ends = [](const std::u32string& word, std::u32string_view other) {
        return word.ends_with(other) && (word.size() == other.size() || other.size() > 3);
    };
    const WordList own =
        sought == PatternId::PhoneNumbers ? WordList(phones) : WordList(social_security);
    if (have(own, begins)) return false;
    // "INC-20240312".
    const bool is_of_code = before.size() > 1 && before.back() == '-' &&
                            static_cast<unsigned char>(before[before.size() - 2]) >= 'A';
    return (is_of_code && !is_dialled) || have(things, begins) || have(whole_things, is_same) ||
           (!is_dialled && have(numbers, ends));
}

}  // namespace orvan::redact

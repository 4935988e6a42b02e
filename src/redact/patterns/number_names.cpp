#include "number_names.h"

#include <algorithm>
#include <optional>
#include <ranges>
#include <string>
#include <vector>

#include "redact/words/spelling.h"

namespace orvan::redact {

namespace {

// Lists of words, or their begins, as spell_query() spells them, so that Serbian ones are written
// once.

constexpr std::u32string_view phones =
    U"tel ph phone mob cell fax faks handy gsm call ruf sms viber pozov zov kontakt contact "
    U"anruf ruckruf appel joindre hotline durchwahl lokal whatsapp";

constexpr std::u32string_view social_security = U"social ssn";

// Right in front of a number, these are its name.
constexpr std::u32string_view things =
    U"artikel article art item sifr ean gtin gln isbn serial serien page pages pp seite strana "
    U"zahler meter brojil partij parcel ref iban routing blz pib mb maticn jmbg lk licn lbo "
    U"pasos pass ausweis security nhs id ip vat tva btw ust ustid uid steuer tax kvk hrb ahv "
    U"siret siren passport opu tin oib ado cegjegyzek imei rcs az zeichen kto mat mbs mbo "
    U"zzzs sku klasa urbroj charge lieferschein lot identifikation otpremnic kostenstell "
    U"transaktion transaction transakcij issn eur usd gbp chf rsd huf";

// These are it with the word "number", or where the number doesn't look like one of a phone:
// "Tickets 0221 47 10 88" has to be called.
constexpr std::u32string_view papers =
    U"invoice rechnung faktur factur factuur order auftrag bestell pedido command ticket "
    U"mandat dossier police policy polis predmet ugovor vertrag contract agreement beleg "
    U"customer client kunden klant kupc member patient case akten mitglied lieferant supplier "
    U"inventar posl contrat contratt control geschaft matrikel schaden sendung drucksach "
    U"company rezept szerzodes pogodb polizz inv kat katalog kd cust hospital iva";

// So are these, but "Accounts 020 7946 0958" is written as nobody writes an account.
constexpr std::u32string_view accounts = U"account konto racun kart reference referenz";

// May end another word: "Kundennummer".
constexpr std::u32string_view numbers =
    U"nummer nr number numero broj br no num n code codice szam kod # st stevilka stevilko";

// Stand between the name and the number.
constexpr std::u32string_view joints = U"is ist je est de fr";

auto words_in(std::u32string_view list) {
    return list | std::views::split(U' ') | std::views::transform([](const auto& word) {
               return std::u32string_view(word.begin(), word.end());
           });
}

// Also with an ending, and behind another word: "fakture", "Rechnungs-", "Bankkonto".
bool names(std::u32string_view known, std::u32string_view word) {
    constexpr std::size_t longest_ending = 3, shortest_stem = 4;
    return std::ranges::any_of(words_in(known), [&](std::u32string_view stem) {
        const std::size_t place = word.rfind(stem);
        return word == stem || (stem.size() >= shortest_stem && place != word.npos &&
                                (place == 0 || stem.size() > shortest_stem) &&
                                word.size() <= place + stem.size() + longest_ending);
    });
}

// "Kundennummer" is the number of a "kunden".
std::optional<std::u32string_view> numbered(std::u32string_view word) {
    constexpr std::size_t shortest_ending = 4;
    for (const std::u32string_view number : words_in(numbers)) {
        if (word == number) return U"";
        if ((number.size() >= shortest_ending || number == U"nr") && word.ends_with(number))
            return word.substr(0, word.size() - number.size());
    }
    return std::nullopt;
}

std::string_view last_bytes(std::string_view text, std::size_t most) {
    std::size_t first = text.size() - std::min(text.size(), most);
    while (first < text.size() && (text[first] & 0xC0) == 0x80)
        ++first;  // within a letter
    return text.substr(first);
}

// The words behind what ends a sentence or is another number.
std::vector<std::u32string> last_words(std::string_view text) {
    std::vector<std::u32string> words(1);
    for (const char32_t sign : spell_query(last_bytes(text, 80), false)) {
        if (sign & may_miss) continue;
        const char32_t code = without_flags(sign);
        if ((code >= U'0' && code <= U'9') || code == U';' || code == U',') {
            words.assign(1, {});
        } else if ((code >= U'a' && code <= U'z') || code == U'#' || code > 0xFF) {
            words.back() += code;
        } else if (!words.back().empty()) {
            words.emplace_back();
        }
    }
    if (words.back().empty()) words.pop_back();
    return words;
}

// "TAJ: 123 456 788", "EIN 12-3456789": whatever stands there names the number. But "ANA KOS".
bool is_label(std::string_view text) {
    static const Expression expression(
        R"((?::|(?<!\p{Lu}[ .])(?<!\p{L})\p{Lu}[.\p{Lu}]{1,5}) ?\z)");
    return expression.find(last_bytes(text, 16), 0).end > 0;
}

}  // namespace

NumberName name_of_number(std::string_view before, PatternId sought, std::size_t most_words) {
    std::vector<std::u32string> words = last_words(before);
    std::ranges::reverse(words);
    if (words.size() > most_words) words.resize(most_words);
    const std::u32string_view own = sought == PatternId::PhoneNumbers ? phones : social_security;
    bool is_number = false, is_in_front = true, is_of_paper = false;
    for (const std::u32string& word : words) {
        const auto begins_with = [&](auto stem) {
            return word == stem || (stem.size() > 2 && word.starts_with(stem));
        };
        if (std::ranges::any_of(words_in(own), begins_with)) return NumberName::Sought;
        if (std::ranges::any_of(words_in(joints), [&](auto joint) { return word == joint; }))
            continue;
        const std::optional<std::u32string_view> owner = numbered(word);
        const std::u32string_view named = owner.value_or(word);
        const bool is_thing = names(things, named);
        is_number |= owner.has_value() || is_thing;
        if (is_of_paper && owner && owner->empty()) return NumberName::Other;  // "broj polise"
        is_of_paper = false;
        if (!is_in_front) continue;
        if (is_thing || (is_number && names(papers, named))) return NumberName::Other;
        if (names(accounts, named)) return is_number ? NumberName::Other : NumberName::Account;
        is_of_paper = names(papers, named);
        is_number |= is_of_paper;
        is_in_front = named.empty();
    }
    return is_number || is_label(before) ? NumberName::Number : NumberName::None;
}

}  // namespace orvan::redact

/*
 * Judges from the words in front of a number what that number is called. The text is cut to its
 * end, spelled as the word lists are and split into words, which name_of_number() then walks from
 * the number outwards. The answer tells a name of the sought kind from that of another kind, of an
 * account, of some number or of none. When the words decide nothing, the look of the text right
 * before the number does, as with a colon or an abbreviation in capitals.
 */
#include "number_names.h"

#include <algorithm>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "spelling.h"

namespace orvan::redact {

namespace {

// The begins of words as spell_query() spells them, so that Serbian ones are written once.
using WordList = std::span<const std::u32string_view>;

// Compared with the begin of a word only, without a limit on its ending: "tel" also stands for
// "telefon", and "ruf" for "rufnummer".
constexpr std::u32string_view phones[] = {
    U"tel",   U"phone",   U"mob",   U"cell",    U"fax",     U"faks",      U"handy",   U"gsm",
    U"call",  U"ruf",     U"sms",   U"viber",   U"pozov",   U"zov",       U"kontakt", U"contact",
    U"anruf", U"ruckruf", U"appel", U"joindre", U"hotline", U"durchwahl", U"lokal",   U"whatsapp"};

// Used for whatever is sought other than phone numbers.
constexpr std::u32string_view social_security[] = {U"social", U"ssn"};

// Right in front of a number, these are its name.
constexpr std::u32string_view things[] = {U"artikel",
                                          U"article",
                                          U"art",
                                          U"item",
                                          U"sifr",
                                          U"ean",
                                          U"gtin",
                                          U"gln",
                                          U"isbn",
                                          U"serial",
                                          U"serien",
                                          U"page",
                                          U"pages",
                                          U"seite",
                                          U"strana",
                                          U"zahler",
                                          U"meter",
                                          U"brojil",
                                          U"partij",
                                          U"parcel",
                                          U"ref",
                                          U"iban",
                                          U"routing",
                                          U"blz",
                                          U"pib",
                                          U"mb",
                                          U"maticn",
                                          U"jmbg",
                                          U"lk",
                                          U"licn",
                                          U"lbo",
                                          U"pasos",
                                          U"pass",
                                          U"ausweis",
                                          U"security",
                                          U"nhs",
                                          U"id",
                                          U"ip",
                                          U"vat",
                                          U"tva",
                                          U"btw",
                                          U"ust",
                                          U"ustid",
                                          U"uid",
                                          U"steuer",
                                          U"tax",
                                          U"kvk",
                                          U"hrb",
                                          U"ahv",
                                          U"siret",
                                          U"siren",
                                          U"passport",
                                          U"opu",
                                          U"tin",
                                          U"oib",
                                          U"ado",
                                          U"cegjegyzek",
                                          U"imei",
                                          U"rcs",
                                          U"az",
                                          U"zeichen",
                                          U"kto",
                                          U"mat",
                                          U"mbs",
                                          U"mbo",
                                          U"zzzs",
                                          U"sku",
                                          U"klasa",
                                          U"urbroj",
                                          U"charge",
                                          U"lieferschein",
                                          U"lot",
                                          U"identifikation",
                                          U"iva"};

// These are it with the word "number", or where the number doesn't look like one of a phone:
// "Tickets 0221 47 10 88" has to be called.
constexpr std::u32string_view papers[] = {
    U"invoice", U"rechnung",  U"faktur",   U"factur",   U"factuur",   U"order",    U"auftrag",
    U"bestell", U"pedido",    U"command",  U"ticket",   U"mandat",    U"dossier",  U"police",
    U"policy",  U"polis",     U"predmet",  U"ugovor",   U"vertrag",   U"contract", U"agreement",
    U"beleg",   U"customer",  U"client",   U"kunden",   U"klant",     U"kupc",     U"member",
    U"patient", U"case",      U"akten",    U"mitglied", U"lieferant", U"supplier", U"inventar",
    U"posl",    U"contrat",   U"contratt", U"control",  U"geschaft",  U"matrikel", U"schaden",
    U"sendung", U"drucksach", U"company",  U"rezept",   U"szerzodes", U"pogodb",   U"polizz"};

// So are these, but "Accounts 020 7946 0958" is written as nobody writes an account.
constexpr std::u32string_view accounts[] = {U"account", U"konto",     U"racun",
                                            U"kart",    U"reference", U"referenz"};

// May end another word: "Kundennummer".
constexpr std::u32string_view numbers[] = {
    U"nummer", U"nr",     U"number", U"numero", U"broj", U"br", U"no",       U"num",     U"n",
    U"code",   U"codice", U"szam",   U"kod",    U"#",    U"st", U"stevilka", U"stevilko"};

// Stand between the name and the number.
constexpr std::u32string_view joints[] = {U"is", U"ist", U"je", U"est", U"de", U"fr"};

// Also with an ending, and behind another word: "fakture", "Rechnungs-", "Bankkonto".
bool names(WordList known, std::u32string_view word) {
    // Stems of fewer than four letters have to be the whole word, so "art" isn't found in "party".
    // Stems of four may take an ending of up to three letters, but only at the begin of the word:
    // "kart" names "karte", while "kartoffel" has five letters too many. Longer stems may also
    // stand behind another word.
    constexpr std::size_t longest_ending = 3, shortest_stem = 4;
    return std::ranges::any_of(known, [&](std::u32string_view stem) {
        // The last place counts, as the ending is measured from there: in "bankkonto", "konto"
        // begins at 4 and ends with the word.
        const std::size_t place = word.rfind(stem);
        return word == stem || (stem.size() >= shortest_stem && place != word.npos &&
                                (place == 0 || stem.size() > shortest_stem) &&
                                word.size() <= place + stem.size() + longest_ending);
    });
}

// "Kundennummer" is the number of a "kunden".
std::optional<std::u32string_view> numbered(std::u32string_view word) {
    // Answers an empty view for a word that only means "number", what stands before that for a
    // compound, and nothing for other words. The view points into `word`, which has to outlive it.
    constexpr std::size_t shortest_ending = 4;
    for (const std::u32string_view number : numbers) {
        if (word == number) return U"";
        // Short ones would be found by chance at the end of common words, as "no" in "casino".
        // Only "nr" is let through, for words like "kundennr".
        if ((number.size() >= shortest_ending || number == U"nr") && word.ends_with(number))
            return word.substr(0, word.size() - number.size());
    }
    return std::nullopt;
}

// The words behind what ends a sentence or is another number.
std::vector<std::u32string> last_words(std::string_view text) {
    constexpr std::size_t most_bytes = 80;
    // Only the last bytes matter, but the cut may fall within a UTF-8 character. The loop below
    // skips its remaining bytes, which have the form 10xxxxxx.
    std::size_t first = text.size() - std::min(text.size(), most_bytes);
    while (first < text.size() && (text[first] & 0xC0) == 0x80)
        ++first;
    // Starts with one empty word, so that back() exists before the first letter.
    std::vector<std::u32string> words(1);
    for (const char32_t sign : spell_query(text.substr(first), false)) {
        if (sign & may_miss) continue;
        const char32_t code = without_flags(sign);
        if ((code >= U'0' && code <= U'9') || code == U';' || code == U',') {
            // Forgets all words so far, since they belong to something else: of "Invoice 4711,
            // Tel." only "tel" is left.
            words.assign(1, {});
        } else if ((code >= U'a' && code <= U'z') || code == U'#' || code > 0xFF) {
            words.back() += code;
        } else if (!words.back().empty()) {
            words.emplace_back();
        }
    }
    // What is left empty at the end is no word. Text without words gives an empty list.
    if (words.back().empty()) words.pop_back();
    return words;
}

// "TAJ: 123 456 788", "EIN 12-3456789": whatever stands there names the number. But "ANA KOS".
bool is_label(std::string_view text) {
    // Matches a colon, or two to six capitals and dots that begin with a capital, either with one
    // blank behind it at most. The first look-behind refuses capitals that follow a capital and a
    // blank or dot, which is why "KOS" behind "ANA" is no label. The second keeps the match from
    // starting within a word.
    static const Expression expression(
        R"((?::|(?<!\p{Lu}[ .])(?<!\p{L})\p{Lu}[.\p{Lu}]{1,5}) ?\z)");
    constexpr std::size_t most_bytes = 16;
    std::size_t first = text.size() - std::min(text.size(), most_bytes);
    while (first < text.size() && (text[first] & 0xC0) == 0x80)
        ++first;
    // A match takes in at least one character, so its end is above 0.
    return expression.find(text.substr(first), 0).end > 0;
}

}  // namespace

NumberName name_of_number(std::string_view before, PatternId sought, std::size_t most_words) {
    std::vector<std::u32string> words = last_words(before);
    // From here on the first word is the one nearest to the number, and the limit drops those
    // farthest away.
    std::ranges::reverse(words);
    if (words.size() > most_words) words.resize(most_words);
    const WordList own =
        sought == PatternId::PhoneNumbers ? WordList(phones) : WordList(social_security);
    const auto is_own = [&](const std::u32string& word) {
        return std::ranges::any_of(own, [&](auto stem) { return word.starts_with(stem); });
    };
    // is_number: a word for "number", a thing or a paper was met. is_in_front: nothing but words
    // for "number" and joints lies between this word and the number. is_of_paper: the word before
    // this one in the walk, joints aside, named a paper.
    bool is_number = false, is_in_front = true, is_of_paper = false;
    for (const std::u32string& word : words) {
        // Checked for each word, also when is_in_front is false, so "tel" still counts with other
        // words behind it. A name of another kind nearer to the number has returned already.
        if (is_own(word)) return NumberName::Sought;
        // Skipped without touching the state: "Rechnung Nr. ist" is judged like "Rechnung Nr."
        if (std::ranges::find(joints, word) != std::end(joints)) continue;
        const std::optional<std::u32string_view> owner = numbered(word);
        // For "kundennummer" this is "kunden", for "nummer" it is empty and matches no list.
        const std::u32string_view named = owner.value_or(word);
        const bool is_thing = names(things, named);
        is_number |= owner.has_value() || is_thing;
        if (is_of_paper && owner && owner->empty()) return NumberName::Other;  // "broj polise"
        is_of_paper = false;
        // Words farther away can still set is_number or be the sought name, but they no longer
        // make it a number of another kind by themselves.
        if (!is_in_front) continue;
        // "Invoice No.": "no" comes first and sets is_number, then "invoice" decides. In "Tickets"
        // alone is_number is still false, so the paper is only noted.
        if (is_thing || (is_number && names(papers, named))) return NumberName::Other;
        // "Konto" alone gives Account, while "Kontonummer" or "Konto Nr." gives Other.
        if (names(accounts, named)) return is_number ? NumberName::Other : NumberName::Account;
        is_of_paper = names(papers, named);
        is_number |= is_of_paper;
        // Stays true only behind a bare word for "number", as the name may come next: "Rechnung
        // Nr."
        is_in_front = named.empty();
    }
    // The label is sought in the text as it was, because its capitals and colon are gone from the
    // words.
    return is_number || is_label(before) ? NumberName::Number : NumberName::None;
}

}  // namespace orvan::redact

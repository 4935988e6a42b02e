/*
 * Finds the places in a text that look like a kind of personal data: an expression proposes them,
 * and checks of what stands in and around them decide. Kinds told by their form go through
 * find_form, while phones and cards come from read_numbers, which is given the dates found
 * beforehand. Phones and social security numbers are then asked for their name by name_of, first
 * in the words before them and, where these settle nothing, in the headings the caller supplies.
 * Breaks are replaced byte for byte, so positions stay those of the text passed in.
 */
#include "patterns.h"

#include <algorithm>
#include <cctype>

#include "number_names.h"
#include "numbers.h"
#include "pattern_checks.h"
#include "phone_forms.h"

namespace orvan::redact {

namespace {

// Accents are left out before. Slavic ones have endings: "12. januara", "u novembru".
const std::string full_months =
    "(?:"
    "january|february|march|april|may|june|july|august|september|october|november|december|"
    "januar|februar|janner|feber|marz|mai|juni|juli|oktober|dezember|"
    "januari|februari|maart|mei|augustus|"
    "janvier|fevrier|mars|avril|juin|juillet|aout|septembre|octobre|novembre|decembre|"
    "gennaio|febbraio|marzo|aprile|maggio|giugno|luglio|agosto|settembre|ottobre|dicembre|"
    "enero|febrero|abril|mayo|junio|julio|septiembre|octubre|noviembre|diciembre|"
    "marcius|aprilis|majus|junius|julius|augusztus|szeptember|"
    "(?:januar|februar|mart|april|maj|ju[nl]|a[uv]gust)(?:[aui]|om|em)?|"
    "(?:septemb|o[kc]tob|novemb|decemb)(?:ar|ra|ru|rom)|"
    "(?:januar|februar|juni|juli)(?:j|ja|ju|jem)|mar(?:ec|ca|cu|cem)|"
    "(?:јануар|фебруар|март|април|мај|ју[нл]|август)(?:[ауи]|ом|ем)?|"
    "(?:септемб|октоб|новемб|децемб)(?:ар|ра|ру|ром)|"
    "sijec(?:anj|nja|nju)|veljac[aeiu]|ozuj(?:ak|ka|ku)|travanj|travnj[au]|svibanj|svibnj[au]|"
    "lipanj|lipnj[au]|srpanj|srpnj[au]|kolovoz[au]?|rujan|rujn[au]|listopad[au]?|"
    "studen(?:i|oga?|om[eu]?)|prosin(?:ac|ca|cu))";

const std::string short_months =
    "(?:jan|feb|mar|apr|jun|jul|avg|aug|sept|sep|szept|okt|oct|nov|dez|dec|janv|fevr?|avr|juil|"
    "febr|marc|mrz|mrt|јан|феб|апр|авг|сеп|окт|нов|дец)";

const std::string month = "(?:" + full_months + "|" + short_months + ")";

// Some short forms are words as well, and mean a month between a day and a year only.
const std::string month_of_date = "(?:" + month +
                                  "|gen|mag|giu|lug|ago|set|ott|dic|ene|abr|sij|velj|ozu|tra|svi|"
                                  "lip|srp|kol|ruj|lis|stu|pro)";

// Where fewer numbers tell that it is a date, a month has to look like one: "section 5 may" and
// "12 avg" are none, but "12 May", "12. avg" and "Aug 12" are.
const std::string sure_month =
    "(?:(?!(?-i:may))" + full_months + R"(\b|(?-i:(?=\p{Lu})))" + short_months + R"(\b\.?))";

// "1er", "3rd", "1°", "15-og"
const std::string day =
    R"(\d{1,2}(?: ?(?:st|nd|rd|th|er|°)(?!\p{L})|o\b|-?(?:t?og|ti|т?ог|ти)\b)?)";
const std::string year = R"((?:19|20)\d\d(?!\d))";
const std::string word_end = R"((?!\p{L}))";

// "12. i 13. maja", "3 to 5 May": the first of the days, with what stands behind it.
const std::string first_day =
    R"((?:(?:[0-2]?\d|3[01])\.? ?(?:-|/|(?:i|do|und|bis|and|to|et|au|en|tot|e|al|in|es|и|до) ) ?)?)";

// Capitals only, though date_expression ignores case elsewhere. "XII" and "XI" stand before "X",
// as the first alternative that fits is taken.
const std::string roman_month = "(?-i:XII|XI|IX|IV|VI{0,3}|I{1,3}|X)";

// What dates look like in text without accents: "12.03.2024", "12. i 13. marta 2024", "March 3rd",
// "août 2023", "15. XI 1987". Whether the numbers can be days and months is left to a check.
std::string date_expression() {
    // With blanks and a month of one digit, a short year is doubtful: "12. 3. 85" counts, while
    // "12. 3. 24" needs a point behind it. In the form without points, `\g{-1}` asks for the sign
    // between day and month once more: "12 / 03 / 2024", not "12 / 03 2024". It is relative, so
    // groups added in front don't shift it.
    const std::string numbers =
        R"(\d{4}[./\-]\d{1,2}[./\-]\d{1,2}|\d{1,2}[./\-]\d{1,2}[./\-]\d\d(?:\d\d)?(?!\d)|)"
        R"((?:\d{1,2}\. ?(?:\d{1,2}\. ?)?(?:-|/|(?:i|do|und|bis|и|до) ) ?)?)"  // "12.-15.03.2024"
        R"(\d{1,2}\. ?\d{1,2}\. ?(?:[12]\d{3}|\d\d(?=\.)|[4-9]\d(?!\d|[.,]\d))|)"
        R"(\d\d\. \d\d\. \d\d(?!\d)|)"
        R"((?:19|20)\d\d\. ?\d{1,2}\. ?\d{1,2}(?!\d)|)"
        R"((?<!\d )\d\d( / | )\d\d\g{-1}(?:19|20)\d\d(?! ?\d)|)"
        R"((?:19|20)\d\d\. ?)" +
        roman_month + R"(\. ?\d{1,2}(?!\d)|)" + R"(\d{1,2}(?:\. ?|/))" + roman_month +
        R"((?:\.? ?|/)\d{4})";
    // "09/2015 - 02/2019": one alone can number anything.
    const std::string month_of_year = R"((?:0?[1-9]|1[0-2])[/.](?:19|20)\d\d)";
    const std::string two_months = month_of_year + R"(\.? ?(?:-|(?:bis|to|au|al|do|до) ) ?(?:)" +
                                   month_of_year +
                                   R"(|(?:danas|данас|danes|heute|today|present|now|oggi)\b))";
    // A short year from 00 to 39 is taken behind a month only if no time or further date begins
    // there: in "12 May 10:30" a colon and a digit follow the "10", in "12 March 14 April" a month
    // follows the "14". Both are then left to day_and_month.
    const std::string with_year =
        full_months + R"( \d{1,2} ?(?:-|and|to|&) ?\d{1,2}, )" + year + "|" + month +
        R"(\.?[\s.\-/]+\d{1,2}(?:st|nd|rd|th)?(?:,[\s.\-/]*|[\s.\-/]+)\d\d(?:\d\d)?(?!:?\d)|)" +
        first_day + day + R"((?: day)?(?: of| de)?[\s.\-/]*)" + month_of_date +
        R"((?:\.?,?(?: del?)?[\s.\-/]+|(?=(?:19|20)\d\d))(?:\d{4}|['’]?[4-9]\d|['’]?[0-3]\d(?!:\d|\.? )" +
        month + R"(\b))(?!\d))";
    const std::string hungarian_ending = R"((?:-(?:[aei]|j[ae]|je?i)?(?:n|ig|tol|i)\b))";
    const std::string year_before = R"((?:19|20)\d\d\.? )" + month +
                                    R"(\.?(?: ho)? \d{1,2}(?:-\d{1,2})?\b)" + hungarian_ending +
                                    R"(?|(?:19|20)\d\d\. )" + sure_month;
    const std::string month_and_year = "(?:" + month + R"(\.? ?- ?)?)" + sure_month +
                                       R"(\.?,?(?: of)?(?:[ \-/]?)" + year + R"(| ['’]\d\d\b))";
    const std::string day_and_month = first_day + R"(\d{1,2}\. ?)" + month + word_end + "|" +
                                      first_day + day + "(?: day)?(?: of| de)? " + sure_month +
                                      word_end;
    // Only the first letter has to be a capital, the rest ignores case: "May 12" but not "may 12".
    // The wider list of months needs a Hungarian ending on the day: "marcius 15-en".
    const std::string month_and_day =
        "(?-i:(?=[A-Z]))(?:january|february|march|april|may|june|july|august|september|october|"
        "november|december|jan|feb|mar|apr|jun|jul|aug|sept|sep|oct|nov|dec)"
        R"(\.? \d{1,2}(?:st|nd|rd|th)?)" +
        word_end + "|" + month + R"(\.? \d{1,2})" + hungarian_ending;
    // "12.03." has a zero as no heading has it. Others are dates behind such a word, or where they
    // don't number what follows.
    const std::string short_numbers =
        R"((?<![$€£])(?<![$€£] )(?:(?:0[1-9]|[12]\d|3[01])\.0[1-9]\.|0[1-9]\.1[0-2]\.|)"
        R"((?:[12]\d|3[01])\.1[0-2]\.|)"
        R"((?<=\bam |\bab |\bvom |\bzum |\bden |\bseit |\bod |\bdana |\bод |\bдана ))"
        R"(\d{1,2}\. ?\d{1,2}\.))";
    // The first alternative that fits wins, so longer forms go before those they contain: with
    // day_and_month ahead of with_year, "12. marta 2024" would end at "12. marta".
    return "(?i)" + numbers + "|" + two_months + "|" + with_year + "|" + year_before + "|" +
           month_and_year + "|" + day_and_month + "|" + month_and_day + "|" + short_numbers;
}

constexpr PatternRow rows[] = {
    {PatternId::PhoneNumbers, "phoneNumbers", "Phone Numbers"},
    {PatternId::CreditCards, "creditCards", "Credit Cards"},
    {PatternId::SocialSecurityNumbers, "socialSecurityNumbers", "Social Security Numbers"},
    {PatternId::EmailAddresses, "emailAddresses", "Email Addresses"},
    {PatternId::Dates, "dates", "Dates"},
    {PatternId::Jmbg, "jmbg", "JMBG"},
};

// What can be told by its form alone.
struct Form {
    Expression expression;
    // Has the last word on a match. It gets the whole text, with '\n' already a blank, so it can
    // look at what stands around.
    bool (*accepts)(std::string_view text, const PatternMatch& match);
    bool may_spread = true;  // over figures that may be those of a table
};

// The forms are built once, at the first call, and live on, so the reference stays valid. Phones
// and cards would fall to the default and get the form of dates; find_pattern asks knows_line_ends
// first and keeps them away.
const Form& sought_form(PatternId id) {
    static const std::string word_begin = R"((?<![\p{L}\p{N}]))", word_end = R"((?![\p{L}\p{N}]))";
    // Nine digits in one must not follow another number, as in "12 123456789", unless that has
    // nine digits too: a row of such numbers is found in full.
    static const Form social_security{
        Expression(
            R"((?<![\p{L}\p{N}+\-/])(?:\d{3}[ \-]\d{2}[ \-]\d{4}|(?:(?<!\d )|(?<=(?<!\d)\d{9} ))\d{9}))" +
            word_end),
        accept_ssn, false};
    static const Form address{
        Expression(R"((?<![\p{L}\p{N}.!#$%&'’*+=?^_`{|}~\-])(?!/)[\p{L}0-9.!#$%&'’*+/=?^_`{|}~\-]+)"
                   R"(@[\p{L}0-9\-]+(?:\.[\p{L}0-9\-]+)*\.\p{L}{2,24})" +
                   word_end),
        [](std::string_view, const PatternMatch&) { return true; }};
    static const Form date{Expression(word_begin + "(?:" + date_expression() + R"()(?!\d))"),
                           accept_date};
    // Also in its parts: the day of birth, the region, the number there and the check digit.
    static const Form citizen{
        Expression(word_begin + R"((?:\d{2} ?\d{2} ?\d{3} ?\d{2} ?\d{3} ?\d|\d(?: \d){12}))" +
                   word_end),
        [](std::string_view text, const PatternMatch& match) {
            return is_citizen(text.substr(match.begin, match.end - match.begin));
        }};
    switch (id) {
        case PatternId::SocialSecurityNumbers:
            return social_security;
        case PatternId::EmailAddresses:
            return address;
        case PatternId::Jmbg:
            return citizen;
        default:
            return date;
    }
}

std::vector<PatternMatch> find_form(const Form& form, std::string_view text) {
    std::string line(text);
    // One byte for one, so that positions in `line` hold in `text`. Without may_spread, '\v' and
    // '\f' stay, and the expression can't match across them.
    std::ranges::replace_if(
        line, [&](char c) { return c == '\n' || (form.may_spread && (c == '\v' || c == '\f')); },
        ' ');
    // "17.09." and below it "8689 9855", "5. May" and below it "12"
    const auto ends_in_other = [&](const PatternMatch& match) {
        // Read from `text`, as `line` no longer shows the breaks. Four digits below a break pass
        // for a year only if they begin with 19 or 20.
        static const Expression no_year(
            R"([\n\f](?!19|20)\d{4}\z|\A\d\d?\D.*\p{L}\.?[\n\v\f]\d\d\z)");
        return no_year.find(text.substr(match.begin, match.end - match.begin), 0).end > 0;
    };
    std::vector<PatternMatch> matches;
    PatternMatch match = form.expression.find(line, 0);
    while (match.end > 0) {
        const bool is_accepted = form.accepts(line, match) &&
                                 !numbers_lines(text, match.begin, match.end) &&
                                 !ends_in_other(match);
        if (is_accepted) matches.push_back(match);
        // A rejected match may hide a good one, so the search goes on just behind its first byte:
        // if "45.12.03" is turned down in "45.12.03.2024", "12.03.2024" can still be reached.
        std::size_t next = is_accepted ? match.end : match.begin + 1;
        // Bytes like 10xxxxxx continue a UTF-8 character: "č" is C4 8D, and 8D & C0 gives 80.
        while (next < line.size() && (line[next] & 0xC0) == 0x80)
            ++next;  // within a letter
        match = form.expression.find(line, next);
    }
    return matches;
}

// The page is asked only where a number stands for itself: a heading names no part of a sentence.
// `is_sure`: what looks like nothing else is something else in a list that says so only.
NumberName name_of(PatternId id, std::string_view text, const PatternMatch& number,
                   const HeadingsOf& headings_of, bool is_sure) {
    std::string_view before = text.substr(0, number.begin);
    before.remove_prefix(before.rfind('\f') + 1);
    // "Steuer-ID: 86 095 742 719", "Sendungsnummer 00340 4341 6109 5550 184": their ends look like
    // phone numbers.
    static const Expression short_group(R"((?<!\d)(?<!\d )\d{1,2}[ \n]\z)"),
        groups(R"((?<!\d)(?:\d+ )+\z)");
    // What isn't dialled may be the tail of a longer number, so all groups before it are skipped:
    // ahead of "5550 184" in the example, "00340 4341 6109 " goes and "Sendungsnummer " is left. A
    // dialled one loses a single group of one or two digits, like the "86 " before "095 742 719".
    const bool may_be_end = !is_dialled(text.substr(number.begin, number.end - number.begin));
    const PatternMatch first = (may_be_end ? groups : short_group).find(before, 0);
    if (first.end > 0) before = before.substr(0, first.begin);
    // "INC-20240312", "abs/2002.08909"
    const bool is_of_code = before.size() > 1 && (before.back() == '-' || before.back() == '/') &&
                            static_cast<unsigned char>(before[before.size() - 2]) >= 'A';
    constexpr std::size_t of_sentence = 4, of_heading = 10;  // words
    NumberName name = name_of_number(before, id, of_sentence);
    // Number is the milder verdict: find_pattern still keeps a dialled phone that has it, unless
    // needs_name objects.
    if (name == NumberName::None && is_of_code)
        name = may_be_end ? NumberName::Other : NumberName::Number;
    static const Expression word(R"(\p{L}{3})");
    if (name >= NumberName::Other || word.find(before, 0).end > 0) return name;
    const std::string_view behind = text.substr(number.end);
    if (is_sure && word.find(behind.substr(0, behind.find('\f')), 0).end > 0) return name;
    const auto [above, left, heads_list] = headings_of(number.begin);
    if (!is_sure) name = std::max(name, name_of_number(left, id, of_heading));
    // NumberName is ordered, and max keeps the stronger name. What is sure ignores the words on
    // its left, and heeds those above only if they head a list.
    if (!is_sure || heads_list) name = std::max(name, name_of_number(above, id, of_heading));
    return name;
}

// ".4186876", but "Tel.3248557"
bool is_fraction(std::string_view text, std::size_t digits) {
    if (digits == 0 || text[digits - 1] != '.') return false;
    const char before = digits > 1 ? text[digits - 2] : ' ';
    // A negative char is part of a sign beyond ASCII and is taken for a letter.
    return before >= 0 && std::isalpha(static_cast<unsigned char>(before)) == 0;
}

}  // namespace

std::span<const PatternRow> pattern_catalogue() {
    return rows;
}

// Also picks the way find_pattern takes: read_numbers gets the text of these kinds with its
// breaks, find_form blanks them out for the others.
bool knows_line_ends(PatternId id) {
    return id == PatternId::PhoneNumbers || id == PatternId::CreditCards;
}

PatternMatches find_pattern(PatternId id, std::string_view text, const HeadingsOf& headings_of) {
    if (!knows_line_ends(id)) {
        std::vector<PatternMatch> matches = find_form(sought_form(id), text);
        // Dropped only if it is named as something else; one without a name stays.
        if (id == PatternId::SocialSecurityNumbers)
            std::erase_if(matches, [&](const PatternMatch& match) {
                const NumberName name = name_of(id, text, match, headings_of, false);
                return name == NumberName::Number || name == NumberName::Other;
            });
        return {std::move(matches), {}};
    }
    Numbers numbers = read_numbers(text, find_form(sought_form(PatternId::Dates), text));
    if (id == PatternId::CreditCards)
        return {std::move(numbers.cards), std::move(numbers.accounts)};
    std::erase_if(numbers.phones, [&](const PatternMatch& match) {
        const std::string_view phone = text.substr(match.begin, match.end - match.begin);
        // A plus or bracket in front outweighs a name: such phones stay whatever stands beside
        // them.
        if (phone.starts_with('+') || phone.starts_with('(')) return false;
        const bool is_in_one = phone.find_first_not_of("0123456789") == phone.npos;
        if (is_in_one && is_fraction(text, match.begin)) return true;
        const bool is_sure = !is_in_one && is_surely_phone(phone) && has_usual_length(phone);
        const NumberName name = name_of(id, text, match, headings_of, is_sure);
        // Comes before needs_name is asked, since the right name saves even a form that looks like
        // a sum.
        if (name == NumberName::Sought) return false;
        const bool looks_like_it = is_dialled(phone) || is_local_phone(phone);
        // Named as Number, "3248557" goes, as it has no groups that show a phone, while "555-0199"
        // stays as a local one. Named as Account, only digits in one go.
        return name == NumberName::Other || needs_name(phone) ||
               (name >= NumberName::Number && !looks_like_it) ||
               (name == NumberName::Account && is_in_one);
    });
    // Comes last, so that a phone dropped above doesn't bring others with it.
    add_further_phones(text, numbers.phones);
    return {std::move(numbers.phones), std::move(numbers.accounts)};
}

}  // namespace orvan::redact

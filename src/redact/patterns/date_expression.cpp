#include "date_expression.h"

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

const std::string roman_month = "(?-i:XII|XI|IX|IV|VI{0,3}|I{1,3}|X)";

}  // namespace

std::string date_expression() {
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
    return "(?i)" + numbers + "|" + two_months + "|" + with_year + "|" + year_before + "|" +
           month_and_year + "|" + day_and_month + "|" + month_and_day + "|" + short_numbers;
}

}  // namespace orvan::redact

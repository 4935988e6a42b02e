#include "date_expression.h"

namespace orvan::redact {

namespace {

// Accents are left out before. In a list, the longer ones stand first.
const std::string english_months =
    "january|february|march|april|may|june|july|august|september|october|november|december";
const std::string short_months =
    "jan|feb|mar|apr|jun|jul|avg|aug|sept|sep|okt|oct|nov|dez|dec|јан|феб|апр|авг|сеп|окт|нов|дец|"
    "janv|fevr|avr|juil|mrt";

const std::string full_months =
    "januari|februari|maart|mei|augustus|janner|marz|mai|oktober|dezember|"  // Dutch and German
    "janvier|fevrier|mars|avril|juin|juillet|aout|septembre|octobre|novembre|decembre|" +
    english_months +
    // With their endings: "12. januara", "u novembru".
    "|(?:januar|februar|mart|april|maj|jun|jul|avgust)[aui]?|"
    "(?:septemb|oktob|novemb|decemb)(?:ar|ra|ru)|"
    "(?:јануар|фебруар|март|април|мај|јун|јул|август)[ауи]?|"
    "(?:септемб|октоб|новемб|децемб)(?:ар|ра|ру)|"
    "sijecnja|veljace|ozujka|travnja|svibnja|lipnja|srpnja|kolovoza|rujna|listopada|studenoga?|"
    "prosinca|enero|febrero|marzo|abril|mayo|junio|julio|agosto|septiembre|octubre|noviembre|"
    "diciembre|gennaio|febbraio|aprile|maggio|giugno|luglio|settembre|ottobre|dicembre|"
    "marcius|aprilis|majus|junius|julius|augusztus|szeptember";
const std::string months = "(?:" + full_months + "|" + short_months + ")";

// Where fewer numbers tell that it is a date, a month has to look like one: "section 5 may" and
// "12 avg" are none, but "12 May", "12. avg" and "Aug 12" are.
const std::string sure_months =
    "(?:(?!(?-i:may))(?:" + full_months + ")|(?-i:(?=\\p{Lu}))(?:" + short_months + R"()\b\.?))";

const std::string day = R"(\d{1,2}(?: ?(?:st|nd|rd|th|er)\b)?)";
const std::string year = R"((?:19|20)\d\d(?!\d))";
const std::string word_end = R"((?!\p{L}))";

// "12. i 13. maja", "3 to 5 May": the first of the days, with what stands behind it.
const std::string first_day =
    R"((?:\d{1,2}\.? ?(?:-|/|(?:i|do|und|bis|and|to|et|au|en|tot|и|до) ) ?)?)";

}  // namespace

std::string date_expression() {
    const std::string numbers =
        R"(\d{4}[./\-]\d{1,2}[./\-]\d{1,2}|\d{1,2}[./\-]\d{1,2}[./\-]\d{2,4}|)"
        R"((?:\d{1,2}\. ?(?:\d{1,2}\. ?)?(?:-|/|(?:i|do|und|bis|и|до) ) ?)?)"  // "12.-15.03.2024"
        R"(\d{1,2}\. ?\d{1,2}\. ?(?:\d{4}|\d{2}(?=\.))|)"
        R"(\d{1,2}(?:\. ?|/)(?-i:XII|XI|IX|IV|VI{0,3}|I{1,3}|X)(?:\.? ?|/)\d{4})";
    // "09/2015 - 02/2019": one alone can number anything.
    const std::string two_months =
        R"((?:0?[1-9]|1[0-2])/(?:19|20)\d\d ?- ?(?:0?[1-9]|1[0-2])/(?:19|20)\d\d)";
    const std::string with_year =
        months + R"(\.?[\s.\-/]+\d{1,2}(?:st|nd|rd|th)?(?:,[\s.\-/]*|[\s.\-/]+)\d{2,4}|)" +
        first_day + day + R"((?: day)?(?: of| de)?[\s.\-/]*)" + months +
        R"((?:\.?,?(?: del?)?[\s.\-/]+|(?=(?:19|20)\d\d))(?:\d{3,4}|['’]?[4-9]\d|[0-3]\d(?!\.? )" +
        months + R"(\b))(?!\d))";
    const std::string year_before = R"((?:19|20)\d\d\. )" + months + R"( \d{1,2}\b)";
    const std::string month_and_year =
        "(?:" + months + R"(\.? ?- ?)?)" + sure_months + R"(\.?,?(?: of)?[ \-/]?)" + year;
    const std::string day_and_month = first_day + R"(\d{1,2}\. ?)" + months + word_end + "|" +
                                      first_day + day + "(?: day)?(?: of| de)? " + sure_months +
                                      word_end + "|(?-i:(?=[A-Z]))(?:" + english_months +
                                      R"(|jan|feb|mar|apr|jun|jul|aug|sept|sep|oct|nov|dec)\.? )" +
                                      R"(\d{1,2}(?:st|nd|rd|th)?)" + word_end;
    // "12.03." has a zero as no heading has it. Others are dates behind such a word, or where they
    // don't number what follows.
    const std::string short_numbers =
        R"((?<![$€£])(?<![$€£] )(?:(?:0[1-9]|[12]\d|3[01])\.0[1-9]\.|0[1-9]\.1[0-2]\.|)"
        R"((?:[12]\d|3[01])\.1[0-2]\.|)"
        R"((?<=\bam |\bvom |\bzum |\bden |\bdana |\bдана )\d{1,2}\. ?\d{1,2}\.))";
    return "(?i)" + numbers + "|" + two_months + "|" + with_year + "|" + year_before + "|" +
           month_and_year + "|" + day_and_month + "|" + short_numbers;
}

}  // namespace orvan::redact

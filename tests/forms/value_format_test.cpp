/*
 * Checks what a field shows, refuses and stores for a text that someone typed. format_field_value
 * writes the text in the field's format, or gives nothing if it can't be read;
 * range_violation_message and format_violation_message give a message, or nothing if there is no
 * objection; kept_value gives the text to store. Some tests compare tables of single cases, others
 * feed what a field shows back into it, which has to lead to the same text again.
 */
#include "forms/value_format.h"

#include <gtest/gtest.h>

#include <ctime>

namespace orvan::forms {
namespace {

std::string this_year() {
    const std::time_t now = std::time(nullptr);
    // Room for a year of four digits and the closing null.
    char text[8];
    std::strftime(text, sizeof text, "%Y", std::localtime(&now));
    return text;
}

// Dates follow the order of the field's picture unless the text says otherwise. In a field with
// mm/dd/yyyy, "5. 12. 2026." has the day first because of its points, and "31/12/2026" because
// there is no month 31. With mm.dd.yyyy the points are the field's own, so "5.12.2026" keeps the
// month first. Two digits make a year near today: 24 is 2024, but 76 is 1976. Capital MM means
// minutes after an hour, as in "h:MM", but the month in pictures such as "MMDDYYYY" or "dd/MM/yyyy
// HH:mm".
TEST(ValueFormat, ValuesAreWrittenAsTheFieldSays) {
    const std::string none = "-";
    // Takes the currency before the prepend flag, the reverse of NumberFormat, so that cases
    // without a currency can leave out both.
    const auto number = [](int decimals, int separators, int negative, const char* currency = "",
                           bool prepend = false) {
        return NumberFormat{static_cast<std::uint8_t>(decimals),
                            static_cast<std::uint8_t>(separators),
                            static_cast<std::uint8_t>(negative), prepend, currency};
    };
    // Halves are rounded away from zero: -2.5 without decimals gives -3. The digits come from the
    // text and not from a double, which could not hold 12345678901234567 exactly. "1,250" is read
    // as 1250, but "0,125" as a fraction, since no group of thousands follows a lone zero; with
    // two decimals it gives 0.13. Negative style 1 leaves out the minus sign, and style 2 sets
    // brackets.
    const struct {
        FieldBehaviour format;
        const char* value;
        std::string expected;
    } cases[] = {
        {number(2, 0, 0, "$", true), "-1234.5", "-$1,234.50"},
        {number(2, 0, 2, "$", true), "-1234.5", "($1,234.50)"},
        {number(2, 0, 1, "$", true), "-1234.5", "$1,234.50"},
        {number(2, 0, 0, "$"), "$-1,234.5", "-1,234.50$"},
        {number(2, 2, 0, " €"), "1.234,5 €", "1.234,50 €"},
        {number(2, 2, 0), "1.5", "1,50"},
        {number(2, 3, 0), "12,50", "12,50"},
        {number(0, 4, 0), "1234567", "1'234'567"},
        {number(0, 0, 0), "-2.5", "-3"},
        {number(2, 0, 0), "-0.001", "-0.00"},
        {number(0, 1, 0), "1e16", "10000000000000000"},
        {number(0, 1, 0), "12345678901234567", "12345678901234567"},
        {number(2, 0, 0), "-12345678901234567.8", "-12,345,678,901,234,567.80"},
        {number(255, 1, 0), "0", "0." + std::string(255, '0')},
        {number(2, 0, 0), "12,50", "12.50"},
        {number(2, 0, 0), "1,250", "1,250.00"},
        {number(2, 0, 0), "0,125", "0.13"},
        {number(2, 0, 0), "abc", none},
        {number(2, 0, 0), "inf", none},
        {number(2, 0, 0), "(5)", none},
        {number(2, 0, 0), " ", none},
        {PercentFormat{1, 0}, "0.1234", "12.3%"},
        {PercentFormat{1, 0}, "-0.5", "-50.0%"},
        {SpecialFormat{0}, "12345-6789", "12345"},
        {SpecialFormat{1}, "12345", none},
        {SpecialFormat{2}, "555 123 4567", "(555) 123-4567"},
        {SpecialFormat{2}, "555 12 34", "555-1234"},
        {SpecialFormat{3}, "123-45-6789", "123-45-6789"},
        {SpecialFormat{2}, "+381 64 123 45 67", none},
        {SpecialFormat{0}, "11000 Beograd", none},
        {TimeFormat{"HH:MM"}, "2 boxes", none},
        {DateFormat{"d.m.yyyy"}, "Monday, 4th March 2024", "4.3.2024"},
        {DateFormat{"mm/dd/yyyy"}, "2024-03-05", "03/05/2024"},
        {DateFormat{"mm/dd/yyyy"}, "3/5/24", "03/05/2024"},
        {DateFormat{"mm/dd/yyyy"}, "5 March 2024", "03/05/2024"},
        {DateFormat{"mm/dd/yyyy"}, "3/5", "03/05/" + this_year()},
        {DateFormat{"mm/dd/yyyy"}, "3", none},
        {DateFormat{"mm/dd/yyyy"}, "5. 12. 2026.", "12/05/2026"},
        {DateFormat{"mm/dd/yyyy"}, "12.31.2026", "12/31/2026"},
        {DateFormat{"mm/dd/yyyy"}, "31/12/2026", "12/31/2026"},
        {DateFormat{"mm/dd/yyyy h:MM tt"}, "5/12/2026 3:30 p.m.", "05/12/2026 3:30 pm"},
        {DateFormat{"mm.dd.yyyy"}, "5.12.2026", "05.12.2026"},
        {DateFormat{"dd.mm.yyyy"}, "5.13.2026", none},
        {DateFormat{"dd.mm.yyyy"}, "5/12/2026", "05.12.2026"},
        {DateFormat{"mm/dd/yyyy"}, "13/45/2024", none},
        {DateFormat{"mm/dd/yyyy"}, "99999999999/1/1", none},
        {DateFormat{"dd.mm.yyyy."}, "7. 1. 2026.", "07.01.2026."},
        {DateFormat{"mmmm d, yyyy"}, "Dec 25 99", "December 25, 1999"},
        {DateFormat{"dddd\\d"}, "2024-03-04", "Mondayd"},
        {DateFormat{"YYYY"}, "2012", "2012"},
        {DateFormat{"MM"}, "3", "03"},
        {DateFormat{"MMDDYYYY"}, "7/4/1976", "07041976"},
        {DateFormat{"DD-MMM-YY"}, "4 July 1976", "04-Jul-76"},
        {DateFormat{"dd/MM/yyyy HH:mm"}, "4.7.2026 15:05", "04/07/2026 15:05"},
        {DateFormat{"Day d"}, "4", "Day 4"},
        {DateFormat{"mmddyyyy"}, "07041976", "07041976"},
        {DateFormat{"mm/dd/yyyy"}, "070476", "07/04/1976"},
        {DateFormat{"yyyymmdd"}, "19760704", "19760704"},
        {DateFormat{"mm/dd"}, "0704", "07/04"},
        {DateFormat{"mmddyyyy"}, "13041976", none},
        {TimeFormat{"MM:ss"}, "0:05:09", "05:09"},
        {TimeFormat{"h:MM tt"}, "15:05", "3:05 pm"},
        {TimeFormat{"h:MM tt"}, "12:30 am", "12:30 am"},
        {TimeFormat{"HH:MM:ss"}, "9:70", none},
        {Keystroke{}, "1", none},
    };
    for (const auto& [format, value, expected] : cases)
        EXPECT_EQ(format_field_value(format, value).value_or("-"), expected) << value;
}

TEST(ValueFormat, RangesAreCheckedInTheFieldsOwnNotation) {
    // Style 3 has a decimal comma, so "12,50" is 12.5 and within 0 to 100; read as 1250 it would
    // be refused.
    const FieldBehaviour decimal_comma = NumberFormat{2, 3, 0, false, ""};
    const std::string both =
        "The value must be greater than or equal to 0 and less than or equal to 100.";
    // Both bounds belong to the range, so 100 passes. A bound that isn't checked is left out of
    // the message as well. A text that is no number, such as "abc", gets no message here, as it
    // can't be compared.
    const struct {
        RangeValidate range;
        const char* value;
        std::string expected;
    } cases[] = {
        {{true, true, 0, 100}, "150", both},
        {{true, true, 0, 100}, "-1", both},
        {{true, true, 0, 100}, "100", ""},
        {{true, true, 0, 100}, "12,50", ""},
        {{true, true, 0, 100}, "abc", ""},
        {{true, false, 5.5, 0}, "3", "The value must be greater than or equal to 5.5."},
        {{false, true, 0, 10}, "(5)", ""},
        {{false, true, 0, 10}, "11", "The value must be less than or equal to 10."},
    };
    for (const auto& [range, value, expected] : cases)
        EXPECT_EQ(range_violation_message(range, decimal_comma, value).value_or(""), expected);
}

TEST(ValueFormat, WhatIsNoNumberOrDateIsToldWithAnExample) {
    const FieldBehaviour dinars = NumberFormat{2, 2, 0, false, " RSD"};
    const FieldBehaviour date = DateFormat{"dd.mm.yyyy"};
    const std::string no_number = "The value must be a number, such as 25,00 RSD.";
    const FieldBehaviour dollars = NumberFormat{2, 0, 0, true, "$"};
    // Common to both currencies; the example that follows has the decimal sign of the field.
    // "-12,500 RSD" could mean 12.5 or 12500 in a field with a decimal comma and two decimals, and
    // "$12.500" is the same case with the signs exchanged.
    const std::string unclear =
        "It is not clear which number that is. Write it without marks between the thousands, ";
    const std::string no_date = "The value must be a date, such as 31.12.2025.";
    // An empty text raises no objection, and neither do telephone numbers or formats that weren't
    // recognised. A percent field holds the fraction, so "12%" is refused, with 0,25 for 25% as
    // the example. A date must exist: 31 February does not.
    const struct {
        FieldBehaviour format;
        const char* value;
        std::string expected;
    } cases[] = {
        {dinars, "12abc", no_number},
        {dinars, "five", no_number},
        {dinars, "1.250,50", ""},
        {dinars, "1.250,50 RSD", ""},
        {dinars, "-12.5", ""},
        {dinars, " ", ""},
        {dinars, "-12,500 RSD", unclear + "such as 1500,25."},
        {dollars, "$12.500", unclear + "such as 1500.25."},
        {dollars, "-$1,234.56", ""},
        {PercentFormat{0, 2}, "12%", "The value must be a number, such as 0,25 for 25%."},
        {date, "31.02.2026", no_date},
        {date, "tomorrow", no_date},
        {date, "1. 5. 26", ""},
        {TimeFormat{"h:MM tt"}, "25:00", "The value must be a time, such as 3:30 pm."},
        {SpecialFormat{2}, "+381 11 123", ""},
        {Unrecognised{}, "x", ""},
    };
    for (const auto& [format, value, expected] : cases)
        EXPECT_EQ(format_violation_message(format, value).value_or(""), expected) << value;
}

TEST(ValueFormat, ATypedNumberIsTheOneThatItsWriterMeans) {
    // In fields that show 1,234.56 and 1.234,56, and in one with three decimals.
    const struct {
        const char* typed;
        const char* with_point;
        const char* with_comma;
        // With three decimals, "12,000" can be twelve written out in full, so it is kept; the same
        // text is unclear in a field with a comma and two decimals.
        const char* weight;
    } cases[] = {
        {"1,234.50", "1234.50", "1234,50", "1234,50"},
        {"1.234,56", "1234.56", "1234,56", "1234,56"},
        {"12,5", "12.5", "12,5", "12,5"},
        {"12.5", "12.5", "12,5", "12,5"},
        {"1 234,50", "1234.50", "1234,50", "1234,50"},
        {"\u22121\u00a0234", "-1234", "-1234", "-1234"},
        {"1'234.5", "1234.5", "1234,5", "1234,5"},
        {"0.125", "0.125", "0,125", "0,125"},
        {"1234.567", "1234.567", "1234,567", "1234,567"},
        {"1.000.000", "1000000", "1000000", "1000000"},
        {"1,000,000", "1000000", "1000000", "1000000"},
        {"12.000", "?", "12000", "12000"},
        {"12,000", "12000", "?", "12,000"},
        {"1,2,3", "?", "?", "?"},
        {"12 34", "?", "?", "?"},
        {"1.234.56,7", "?", "?", "?"},
        {"1.234.5", "?", "?", "?"},
    };
    // A text that is refused shows as "?"; otherwise the stored form is compared, which has the
    // field's decimal sign and no marks between thousands.
    const auto kept = [](const FieldBehaviour& format, const char* typed) {
        return format_violation_message(format, typed) ? "?" : kept_value(format, typed, 0);
    };
    for (const std::uint8_t ungrouped : {0, 1}) {
        for (const auto& [typed, with_point, with_comma, weight] : cases) {
            const auto format = [&](std::uint8_t decimals, int style) {
                // Adds 1 to styles 0 and 2, which gives their partners 1 and 3. The expected
                // results stay the same, so whether a field shows marks between thousands doesn't
                // change how a typed number is read.
                const auto separators = static_cast<std::uint8_t>(style + ungrouped);
                return NumberFormat{decimals, separators, 0, false, ""};
            };
            EXPECT_EQ(kept(format(2, 0), typed), with_point) << typed;
            EXPECT_EQ(kept(format(2, 2), typed), with_comma) << typed;
            EXPECT_EQ(kept(format(3, 2), typed), weight) << typed;
        }
    }
}

TEST(ValueFormat, FieldsTakeTheNumbersThatTheyShow) {
    for (int decimals = 0; decimals < 5; ++decimals) {
        for (int style = 0; style < 5; ++style) {
            const FieldBehaviour format =
                NumberFormat{static_cast<std::uint8_t>(decimals), static_cast<std::uint8_t>(style),
                             0, false, " RSD"};
            // The numbers are chosen for the look that they get. In style 2, 1125 without decimals
            // is shown as "1.125 RSD" and must not come back as a fraction, while 125 with three
            // decimals is shown as "125,000 RSD" and must not come back as 125 thousand.
            for (const char* number : {"1", "125", "1125", "-12000", "1234567"}) {
                const std::string shown = format_field_value(format, number).value_or("-");
                EXPECT_EQ(format_violation_message(format, shown).value_or(""), "") << shown;
                // Goes the whole way round: what is shown is stored, and what is stored is shown
                // again.
                EXPECT_EQ(format_field_value(format, kept_value(format, shown, 0)), shown);
            }
        }
    }
}

TEST(ValueFormat, FieldsTakeTheDatesThatTheyShow) {
    for (const char* picture : {"m/d/yy", "mm/dd/yy", "mm/yy", "d-mmm", "d-mmm-yy", "yy-mm-dd",
                                "mmmm d, yyyy", "m/d/yy h:MM tt", "mmddyyyy", "MMDDYYYY", "ddmmyy",
                                "MM", "YYYY", "DD.MM.YYYY.", "mm/dd"}) {
        const FieldBehaviour date = DateFormat{picture};
        // Pictures such as "mm/yy" or "MM" drop a part of the date, so the second round starts
        // from what is shown, not from the full date. "mmddyyyy" gives 12312025, which has to be
        // split again without any signs between its parts.
        const std::string shown = format_field_value(date, "2025-12-31 15:30").value_or("-");
        EXPECT_EQ(format_field_value(date, shown), shown) << picture;
    }
}

// A text that can't be read in the field's format stays as it was typed, such as "about 5" or a
// month called "decimala". Month names are understood in several forms and in Cyrillic script too.
// "7/4" stays as well, since the picture mm/dd has no year.
TEST(ValueFormat, ValuesCanGoWithoutTheMarksOfTheirFormat) {
    const struct {
        FieldBehaviour format;
        const char* value;
        const char* plain;
    } cases[] = {
        {SpecialFormat{3}, "123-45-6789", "123456789"},
        {SpecialFormat{2}, "+381 64 123", "+381 64 123"},
        {NumberFormat{2, 0, 0, true, "$"}, "$1,234.50", "1234.50"},
        {NumberFormat{2, 0, 0, false, ""}, "about 5", "about 5"},
        {DateFormat{"mm/dd"}, "7/4", "7/4"},
        {DateFormat{"m/d/yy"}, "5.12.2026", "12/5/26"},
        {DateFormat{"m/d/yy"}, "5. decembar 2026.", "12/5/26"},
        {DateFormat{"m/d/yy"}, "Субота, 5. децембар 2026.", "12/5/26"},
        {DateFormat{"m/d/yy"}, "1. marta 2026.", "3/1/26"},
        {DateFormat{"m/d/yy"}, "5. december 2026", "12/5/26"},
        {DateFormat{"m/d/yy"}, "5. decimala 2026", "5. decimala 2026"},
        {DateFormat{"mm/dd/yyyy"}, "5.12.2026", "5.12.2026"},  // has no room for more letters
    };
    // The 9 is the most letters that a changed value may have: "12/05/2026" would need 10, so the
    // typed text stays. A text that is kept unchanged may be longer, such as the telephone number
    // with 11.
    for (const auto& [format, value, plain] : cases)
        EXPECT_EQ(kept_value(format, value, 9), plain);
}

}  // namespace
}  // namespace orvan::forms

/*
 * Checks how standard calls are recognised in the text of a script, and how numbers are read from
 * and written to plain text. recognise_af_calls looks for the first standard call anywhere in a
 * script, while recognise_only_call wants a script that does nothing else. Both return a variant,
 * which Description turns into one line, so that a table of scripts and expected lines can cover
 * all kinds. Unrecognised, written "?", is the answer to whatever can't be read with certainty.
 */
#include "forms/behaviours.h"

#include <gtest/gtest.h>

#include "forms/number_text.h"

namespace orvan::forms {
namespace {

// The brackets keep empty names and the borders between names visible: a list of "a" and "" gives
// [a][], and a name that holds a comma stays one name.
std::string joined(const std::vector<std::string>& names) {
    std::string all;
    for (const std::string& name : names)
        all += "[" + name + "]";
    return all;
}

// Each kind of behaviour with what it holds, in one line.
struct Description {
    // std::visit needs a fitting overload for each kind that the variant can hold, so a new kind
    // doesn't compile here until it gets its description.
    std::string operator()(const NumberFormat& format) const {
        // The n marks the place of the number: "€n" has the currency before it, "n€" after it.
        return "number " + std::to_string(format.decimals) + " " +
               std::to_string(format.separator_style) + " " +
               std::to_string(format.negative_style) + " " +
               (format.currency_prepend ? format.currency + "n" : "n" + format.currency);
    }
    std::string operator()(const PercentFormat& format) const {
        return "percent " + std::to_string(format.decimals) + " " +
               std::to_string(format.separator_style);
    }
    std::string operator()(const DateFormat& format) const { return "date " + format.picture; }
    std::string operator()(const TimeFormat& format) const { return "time " + format.picture; }
    std::string operator()(const SpecialFormat& format) const {
        return "special " + std::to_string(format.kind);
    }
    std::string operator()(const RangeValidate& range) const {
        // A bound that isn't checked is written as "-" even if the script gave a number for it, so
        // (true, 0, false, 100) becomes "range 0 -".
        return "range " + (range.check_minimum ? plain_decimal(range.minimum) : "-") + " " +
               (range.check_maximum ? plain_decimal(range.maximum) : "-");
    }
    std::string operator()(const SimpleCalculate& action) const {
        // The operation appears as its number in the enum, so a new order of the enum changes the
        // expected lines: SUM is 0, AVG 2 and MAX 4.
        return "calculate " + std::to_string(static_cast<int>(action.operation)) + " " +
               joined(action.field_names);
    }
    std::string operator()(Keystroke) const { return "keystroke"; }
    std::string operator()(Unrecognised) const { return "?"; }
};

// Arguments are converted where that is clear: 2.9 decimals become 2, and '3' becomes 3. A bare
// name such as b, an unclosed call or a number out of range, such as 256 decimals, gives "?".
// Names must match as a whole, so myAFNumber_Format is passed over, but a space before the bracket
// does no harm. Commas and brackets inside quotes belong to the text. A list written as one text
// drops empty names, while an array keeps them.
TEST(Behaviours, TheFirstStandardCallOfAScriptTells) {
    const std::pair<const char*, const char*> cases[] = {
        {"AFNumber_Format(2, 0, 1, 0, '€', true)", "number 2 0 1 €n"},
        {"AFNumber_Format(2.9, '3', 0, 0, \"\", 0);", "number 2 3 0 n"},
        {"AFNumber_Format(2, 0, 0, 0, €, true)", "?"},
        {"AFNumber_Format(256, 0, 0, 0, '', true)", "?"},
        {"AFNumber_Keystroke(); AFNumber_Format(2, 0, 0, 0, '', true)", "keystroke"},
        {"myAFNumber_Format(1, 0, 0, 0, '', true); AFPercent_Format (1, 2)", "percent 1 2"},
        {"AFPercent_Format.call(null, 2); AFPercent_Format(1", "?"},
        {"AFDate_Format(2)", "date mm/dd/yy"},
        {"AFDate_Format(14)", "?"},
        {"AFDate_Format('yyyy-mm-dd')", "date yyyy-mm-dd"},
        {"AFDate_FormatEx(2)", "?"},
        {"AFDate_FormatEx('d\\'\\u017E\\uZ (x')", "date d'žuZ (x"},
        {"AFTime_Format(1)", "time h:MM tt"},
        {"AFSpecial_Format('2')", "special 2"},
        {"AFSpecial_Format(4)", "?"},
        {"AFRange_Validate(true, 0, false, 100)", "range 0 -"},
        {"AFRange_Validate(1, '+1.5', 'true', 1e21)", "range 1.5 1000000000000000000000"},
        {"AFSimple_Calculate('sum', 'a, b,,c')", "calculate 0 [a][b][c]"},
        {"AFSimple_Calculate('AVG', new Array('a', \"b,)\"))", "calculate 2 [a][b,)]"},
        {"AFSimple_Calculate('MAX', ['a', ''])", "calculate 4 [a][]"},
        {"AFSimple_Calculate('SUM', ['a', b])", "?"},
        {"AFSimple_Calculate('DIV', ['a'])", "?"},
        {"event.value = 1", "?"},
    };
    for (const auto& [script, expected] : cases)
        EXPECT_EQ(std::visit(Description(), recognise_af_calls(script)), expected) << script;
}

// Comments, white space and semicolons may surround the call, as they do nothing. A second
// statement, a condition or "+ 1" changes what the script does, so treating it as the bare call
// would lose that part. A call inside a comment is no call, even if the comment is never closed.
TEST(Behaviours, AScriptThatDoesMoreThanItsCallIsItsOwn) {
    const std::pair<const char*, const char*> cases[] = {
        {"AFSimple_Calculate('SUM', 'a')", "calculate 0 [a]"},
        {"; /* AFRange_Validate() */ AFSimple_Calculate ('SUM', 'a') ; // all", "calculate 0 [a]"},
        {"\n// the total\r\nAFRange_Validate(true, 0, false, 0);\n", "range 0 -"},
        {"AFSimple_Calculate('SUM', 'a'); event.value = event.value * 1.2;", "?"},
        {"// AFSimple_Calculate('SUM', 'a')", "?"},
        {"/* AFSimple_Calculate('SUM', 'a')", "?"},
        {"if (event.value != '') AFRange_Validate(true, 0, false, 0)", "?"},
        {"AFSimple_Calculate('SUM', 'a') + 1", "?"},
        {"AFSimple_Calculate('SUM', 'a'", "?"},
        {"", "?"},
    };
    for (const auto& [script, expected] : cases)
        EXPECT_EQ(std::visit(Description(), recognise_only_call(script)), expected) << script;
}

TEST(Behaviours, AHostileScriptIsReadInTime) {
    std::string script;
    // Each round adds 16 letters, so the loop ends at 1 << 20 letters with 65,536 calls that are
    // opened and never closed. A reader that searched on to the end from each of them would take
    // time that grows with the square of the length.
    while (script.size() < 1 << 20)
        script += "AFNumber_Format(";
    EXPECT_EQ(std::visit(Description(), recognise_af_calls(script)), "?");
}

// Brackets around a number make it negative. A comma with three digits after it groups thousands,
// so "1,250" is 1250, but with two digits it is the decimal sign, so "12,50 EUR" is 12.5. If both
// signs occur, the last one is the decimal sign. A number too large for a double gives nothing,
// whereas one too small, such as 1e-999, gives 0.
TEST(Behaviours, NumbersAreFoundInWhatPeopleType) {
    const std::pair<const char*, std::optional<double>> cases[] = {{"(1,234.50)", -1234.5},
                                                                   {"(-5)", -5},
                                                                   {"()", {}},
                                                                   {"$ 12", 12},
                                                                   {"12%", 12},
                                                                   {"12 EUR", 12},
                                                                   {"1e3", 1000},
                                                                   {"1.5E-1 m", 0.15},
                                                                   {"abc", {}},
                                                                   {"", {}},
                                                                   {"1e999", {}},
                                                                   {"--5", {}},
                                                                   {"+5", 5},
                                                                   {".5", 0.5},
                                                                   {"1e-999", 0.0},
                                                                   {"12,50 EUR", 12.5},
                                                                   {"1,250", 1250},
                                                                   {"1.234,56 RSD", 1234.56}};
    for (const auto& [text, expected] : cases)
        EXPECT_EQ(parse_numeric_field_value(text), expected) << text;
}

// The digits are the fewest that read back as the same double. That is why 0.1 + 0.2 shows its 17
// digits, while 1e23 is a one with zeros, although the double nearest to it is slightly smaller.
// Negative zero loses its sign.
TEST(Behaviours, NumbersAreWrittenWithoutExponents) {
    const std::pair<double, const char*> cases[] = {{0.1 + 0.2, "0.30000000000000004"},
                                                    {3, "3"},
                                                    {-1.5, "-1.5"},
                                                    {-0.0, "0"},
                                                    {1e23, "100000000000000000000000"},
                                                    {1e-7, "0.0000001"},
                                                    {1234.5, "1234.5"}};
    for (const auto& [number, expected] : cases)
        EXPECT_EQ(plain_decimal(number), expected);
}

}  // namespace
}  // namespace orvan::forms

/*
 * Runs small scripts against a fixed list of fields and checks the value, the verdict or the
 * failure that comes back. run stands for the calculation of one field, total, whose old value is
 * 5; judge asks a script whether it takes a value. A script that fails gives an empty optional,
 * which run turns into "(none)". One CalculationScripts can take several scripts in turn, and
 * left_alone is asked after a run for the fields whose new values were not carried over.
 */
#include "form_scripts/calculation_scripts.h"

#include <gtest/gtest.h>

#include <chrono>

namespace orvan::form_scripts {
namespace {

// The name a comes twice and the first one counts, so a + b is 5.5. The price has a number beside
// its text and doubles to 2469, whereas zip has text alone, and 007 + 1 becomes 0071. No field is
// called just cost, but a sum over that name reaches both fields below it and gives 30.
const std::vector<FieldValue> fields = {
    {"a", "2"},           {"b", "3.5"},        {"zip", "007"},   {"price", "1.234,50 €", 1234.5},
    {"lines", "x\u2028"}, {"a", "the second"}, {"cost.1", "10"}, {"cost.2.net", "20"}};

std::string run(CalculationScripts& scripts, std::string_view script) {
    return scripts.run(script, {"total", "5"}, fields).value_or("(none)");
}

// A script that doesn't set event.value leaves the old 5. An unknown field still counts in an
// average: (2 + 3.5 + 0) / 3 = 1.8333333333333333.
TEST(CalculationScripts, Results) {
    const struct {
        const char* script;
        const char* result;
    } cases[] = {
        {"event.value = 6 * 7", "42"},
        {"", "5"},
        {"event.value = getField('a').value + this.getField('b').value", "5.5"},
        {"event.value = getField('price').value * 2", "2469"},
        {"event.value = getField('zip').value + 1", "0071"},
        {"event.value = '[' + getField('toString').value + getField('lines').value + ']'",
         "[x\u2028]"},
        {"event.rc = false; event.value = 'x'", "x"},
        {"AFSimple_Calculate('AVG', 'a,b,none')", "1.8333333333333333"},
        {"AFSimple_Calculate('min', ['b', 'a']); AFNumber_Format(2, 0)", "2"},
        {"AFSimple_Calculate('SUM', 'cost')", "30"},
        {"event.value = event.target.name + event.target.value", "total5"},
        {"event.value = util.printf('%,0.2f|%,2.1f|%05d|%+d|%4s|%x %%', 1234567.891, -1234.56, "
         "-42, 7,"
         " 'ab', 255)",
         "1,234,567.89|-1.234,6|-0042|+7|  ab|FF %"},
        {"event.target.value = 6 * 7", "42"},
        {"this.getField('total').value = getField('a').value * 2", "4"},
        {"event.value = withTax(100)", "120"},
        {"event.value = new Date(2026, 0, 31).getMonth()", "0"},
        {"for (var i = 0, n = 0; i < 100000; i++) n += i % 3; event.value = n", "99999"},
        {"event.value = 'a'.repeat(10240).length", "10240"},
        {"event.value = 'a'.repeat(10241)", "(none)"},
        {"throw 1", "(none)"},
        {"no script at all", "(none)"},
        {"event.value = { toString: function () { throw 1 } }", "(none)"},
    };
    // withTax looks up rate when it is called, after the second script has set it, so 100 becomes
    // 120. The alert before it must not keep the function from being defined.
    CalculationScripts scripts(
        {"app.alert('Welcome'); function withTax(n) { return n * rate; }", "var rate = 1.2;"});
    for (const auto& [script, result] : cases)
        EXPECT_EQ(run(scripts, script), result) << script;
}

TEST(CalculationScripts, ValuesForOtherFieldsAreNotPassedOver) {
    CalculationScripts scripts;
    // Neither write is reported: b already holds 3.5, and there is no field called none.
    EXPECT_EQ(run(scripts, "getField('b').value = 3.5; getField('none').value = 1"), "5");
    EXPECT_EQ(scripts.left_alone(), std::vector<std::string>());
    EXPECT_EQ(run(scripts, "getField('b').value = 4; event.value = 1"), "1");
    EXPECT_EQ(scripts.left_alone(), std::vector<std::string>{"b"});
}

TEST(CalculationScripts, AValidationTellsWhetherItTakesAValue) {
    const char* const script =
        "var most = 100; if (getField('a').value == 2) AFRange_Validate(true, 0, true, most); else "
        "{ app.alert({ cMsg: 'First the age' }); event.rc = false; }";
    CalculationScripts scripts;
    EXPECT_TRUE(scripts.judge(script, {"b", "100"}, fields)->is_taken);
    const auto refused = scripts.judge(script, {"b", "101"}, fields);
    EXPECT_FALSE(refused->is_taken);
    EXPECT_EQ(refused->most, 100);
    // The number 1500 is what counts; read as one and a half, the text would be within the limit.
    EXPECT_FALSE(scripts.judge(script, {"b", "1.500", 1500}, fields)->is_taken);
    // Without fields, a is not 2, so the other branch refuses, and the text of its alert becomes
    // the reason.
    EXPECT_EQ(scripts.judge(script, {"b", "50"}, {})->reason, "First the age");
    // Here the optional itself is empty: a script that fails, or that replaces __verdict, gives no
    // verdict at all, which is not the same as a refusal.
    EXPECT_FALSE(scripts.judge("missing()", {"b", "50"}, fields));
    EXPECT_FALSE(scripts.judge("__verdict = function () { return '{}'; }", {"b", "50"}, fields));
}

TEST(CalculationScripts, EvilOnesEndInTimeAndTheNextRuns) {
    // The second script catches what is thrown inside its loop, so an error that scripts can catch
    // would not end it.
    for (const char* script :
         {"while (true) {}", "for (;;) { try { while (true) {} } catch (e) {} }",
          "(function f() { f(); })()", "var s = 'x'; for (;;) s += s",
          "/^(a+)+$/.test('a'.repeat(40) + 'b')", "new Array(1e9).join('ab')"}) {
        // A new one for each script, so that the time one script has used doesn't count against
        // the next.
        CalculationScripts scripts;
        const auto start = std::chrono::steady_clock::now();
        EXPECT_EQ(run(scripts, script), "(none)") << script;
        const auto taken = std::chrono::steady_clock::now() - start;
        EXPECT_LT(taken, std::chrono::minutes(1)) << script;
        if (taken > std::chrono::seconds(9)) continue;  // busy machine: the time for all is used up
        EXPECT_EQ(run(scripts, "event.value = 1"), "1") << "after " << script;
    }
}

TEST(CalculationScripts, SeeNothingOutside) {
    CalculationScripts scripts;
    // The filter should leave an empty array, which as text is "" and so differs from the "(none)"
    // of a failed script.
    EXPECT_EQ(run(scripts,
                  "event.value = Object.getOwnPropertyNames(globalThis).filter(function (n)"
                  "{ return /^(std|os|require|process|console|fetch|app|host)/.test(n) })"),
              "");
    // import() answers with a promise, so its failure doesn't keep the next statement from
    // running.
    EXPECT_EQ(run(scripts, "import('/etc/passwd'); event.value = 1"), "1");
}

}  // namespace
}  // namespace orvan::form_scripts

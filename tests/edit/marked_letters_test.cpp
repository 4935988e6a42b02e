/*
 * Checks that marks on single letters survive when a text is reworded. A case writes its marks as
 * square brackets; read() takes them out, match_words() pairs the old words with the new, and
 * written() puts brackets around the letters that follow_letters() or returned_letters() marked.
 * The outcome can so be compared with the text of the case itself.
 */
#include "edit/marked_letters.h"

#include <gtest/gtest.h>

#include "base/unicode.h"
#include "pdf/text/word_matching.h"

namespace orvan::edit {
namespace {

using pdf::match_words;

// In the texts of these tests, marked letters stand in square brackets.
std::u32string read(std::string_view text, std::vector<bool>& marked) {
    // Gives the letters without brackets and adds one flag for each of them: "a[bc]" gives "abc"
    // with false, true, true. The vector has to come in empty, or its flags would no longer stand
    // at the indices of their letters.
    std::u32string letters;
    bool is_marked = false;
    for (const char32_t letter : code_points(text)) {
        if (letter == '[' || letter == ']') {
            is_marked = letter == '[';
            continue;
        }
        letters += letter;
        marked.push_back(is_marked);
    }
    return letters;
}

// Turns read() around. A bracket opens at a marked letter whose neighbour before is not marked,
// and closes where the next one is not, so marked letters side by side always share one pair. Both
// ends of the text count as unmarked neighbours.
std::string written(std::u32string_view letters, const std::vector<bool>& marked) {
    std::string text;
    for (std::size_t i = 0; i < letters.size(); ++i) {
        if (marked[i] && (i == 0 || !marked[i - 1])) text += '[';
        append_utf8(text, letters[i]);
        if (marked[i] && (i + 1 == letters.size() || !marked[i + 1])) text += ']';
    }
    return text;
}

// Fills `marked` with the flags of the old text only. Those of the new text are what a test
// expects, so they are dropped here and do not reach the code under test.
Rewording rewording(std::string_view before, std::string_view after, std::vector<bool>& marked) {
    std::vector<bool> wanted;
    Rewording change{read(before, marked), read(after, wanted), {}};
    // The words are matched once both texts are free of brackets, which would otherwise count as
    // letters.
    change.came_from = match_words(change.old_text, change.text);
    return change;
}

TEST(MarkedLetters, FollowTheirWords) {
    const struct {
        const char* before;
        const char* after;
        bool has_lost_word = false;
    } cases[] = {
        // Moved, corrected, or both.
        {"Ime: Ana, JMBG [0101980710123], Niš", "[0101980710143]Ime: Ana, JMBG , Niš"},
        {"Ime: Ana, JMBG [0101980710123], Niš", "Ime: Ana, JMBG , Niš [0101980710 123]"},
        {"iz grada [Čačak] je on", "[Čaček] iz grada je on"},
        {"JMBG [0101980710123] je", "JMBG [0101980710 123] je"},
        {"one [Ana Kos] two three four", "one two three four [Ana Koss]"},
        // Typed beside a corrected word, also with its first or last letters.
        {"iz [Čačak]", "iz [ČačXXaku] javni tekst ostaje ovde"},
        {"iz [Čačak]", "iz [ČačXXak] svaki je lak"},
        {"iz [Čačak] je", "iz Čudnog [ČačXXak] je"},
        {"A [Čačak] Čvor", "A novi [ČačXXak] Čvor2"},
        {"za [Ana] je", "za [Ane] i druge je"},
        // Typed onto a word.
        {"[50,00]", "[9.950,00]"},
        {"[50,00]", "[9.950,00] din"},
        {"iz [Čačak] je", "iz ([Čačaku]), je"},
        {"iz [Čačak] je", "iz lepog [Čačak] grada je"},
        {"broj 0101[980] je", "broj 0101[980]7 je"},
        // In place of marked words, and among them.
        {"to [Kos] now", "to [Kovač Petrović] now"},
        {"to [Ana Kos] now", "to [Anna Marija Kosi] now"},
        {"to [Kos] now", "to [Lis] later on"},
        // Nothing is known of them.
        {"we paid [Ana Kos] then", "Eve said we paid then", true},
        {"we paid [Ana Kos] then", "Eve said we paid [Ana] then", true},
    };
    // `after` serves twice: without its brackets it is the new text, and with them it is the
    // expected outcome.
    for (const auto& [before, after, has_lost_word] : cases) {
        std::vector<bool> was_marked;
        const Rewording change = rewording(before, after, was_marked);
        const MarkedLetters letters = follow_letters(change, was_marked);
        EXPECT_EQ(written(change.text, letters.marked), after);
        EXPECT_EQ(letters.has_lost_word, has_lost_word) << after;
    }
}

// The old text has no marks here; the marked letters are handed over on their own. One changed
// digit still counts as the same number, while another number of the same length and a short one
// stay unmarked.
TEST(MarkedLetters, AreKnownWhenTheyComeBackALittleChanged) {
    for (const char* after : {"no. [0101980710123] here", "no. [0101980710143] here",
                              "no. 2412975330018 here", "no. 1980 here"}) {
        std::vector<bool> was_marked;
        const Rewording change = rewording("no. here", after, was_marked);
        EXPECT_EQ(written(change.text, returned_letters(change, U"0101980710123")), after);
    }
}

}  // namespace
}  // namespace orvan::edit

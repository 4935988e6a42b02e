/*
 * Builds small pages from words at given places, lets one text grow, and checks which other texts
 * give way and how far. A layout from read() goes through page_of, which makes it a MovingPage
 * whose lines carry the number of their block; grown then describes the longer text, and make_room
 * moves what stands in its way. shifts and count_moved read the outcome back from the lines of the
 * page. Heights count upwards, so a negative shift goes down. Block numbers are positions in the
 * layout, so one and the same layout has to serve all these steps.
 */
#include "edit/white_space.h"

#include <gtest/gtest.h>

#include <map>
#include <set>

#include "pdf/text/setting/page_setting.h"
#include "support/page_of_words.h"

namespace orvan::edit {
namespace {

// Fills a line of a column in the tests below; the paragraphs made of it close with a much shorter
// line, such as "until it ends."
constexpr const char* sentence = "these words fill a line of running text up to its edge and go on";

MovingPage page_of(const pdf::PageTextLayout& layout) {
    StandingPage page;
    for (std::size_t block = 0; block < layout.size(); ++block) {
        for (std::size_t line = 0; line < layout[block].place.lines.size(); ++line) {
            page.lines.push_back(standing_line(layout[block], line));
            // Set here because standing_line is given a single block and not its number; shifts
            // and count_moved find the text again by it.
            page.lines.back().block = block;
        }
    }
    return {page, {}};
}

// One that gets a line more, so many points below its last one.
GrownText grown(const pdf::PageTextLayout& layout, std::size_t block, double pitch) {
    const pdf::TextPlace& place = layout[block].place;
    const pdf::LinePlace& last = place.lines.back();
    // The parameter pitch and the field of that name differ: the parameter is the drop from the
    // old last baseline to the new one, the field is 1.2 times the letter size. The block needs at
    // least one line, or back() above has nothing to refer to.
    GrownText text{.block = block, .kind = place.kind, .size = last.size, .pitch = 1.2 * last.size};
    text.old_lines.assign(place.lines.size(), 0.0);
    // As wide as the last line and 7.5 points high: below a baseline of 672, a drop of 14 gives a
    // line from 658 to 665.5.
    text.new_lines = {{last.left, last.baseline - pitch, last.right, last.baseline - pitch + 7.5}};
    text.room = pdf::room_of(place);
    text.head = 800;
    text.foot = place.kind == pdf::TextKind::Footer ? 0 : place.foot;
    return text;
}

// By how much which texts move up when one of them gets longer by so many points.
std::map<std::string, double> shifts(const pdf::PageTextLayout& layout, const std::string& changed,
                                     double growth) {
    const auto own = std::ranges::find(layout, changed, text_of);
    // A text that isn't found, like a lack of room below, comes back as an entry of its own, so
    // that it can't pass for the empty map, which means that nothing moved.
    if (own == layout.end()) return {{"not found", 0}};
    MovingPage page = page_of(layout);
    const std::size_t number = own - layout.begin();
    if (!page.make_room(grown(layout, number, growth))) return {{"no room", 0}};
    std::map<std::string, double> moved;
    for (const StandingLine& line : page.page().lines) {
        // Less than a hundredth of a point counts as standing still; the rest is rounded, so that
        // -13.8 is compared as -14. The lines of one text share an entry, and the last moved one
        // sets its number.
        if (std::abs(line.shift) > 0.01)
            moved[text_of(layout[line.block])] = std::round(line.shift);
    }
    return moved;
}
using Shifts = std::map<std::string, double>;

// When the first one gets longer by a line.
std::size_t count_moved(const pdf::PageTextLayout& layout) {
    MovingPage page = page_of(layout);
    // ASSERT_TRUE would not compile here, because it returns without a value and this function
    // returns a number.
    EXPECT_TRUE(page.make_room(grown(layout, 0, 12)));
    std::set<std::size_t> moved;
    for (const StandingLine& line : page.page().lines) {
        // The bound lies just short of the 12 points of growth, so a text counts if it made way
        // for nearly the whole line. The set counts a paragraph of four lines once.
        if (line.shift < -11) moved.insert(line.block);
    }
    return moved.size();
}

TEST(WhiteSpace, WholeRowsMakeWay) {
    const pdf::PageTextLayout layout = read({{50, 700, "Shelves"},
                                             {200, 700, "as they were"},
                                             {200, 686, "ordered in"},
                                             {200, 672, "May"},
                                             {400, 700, "350.00"},
                                             {50, 658, "Counter"},
                                             {400, 658, "180.00"},
                                             {50, 600, "Payable within a fortnight."},
                                             {290, 30, "Page 1"}});
    // The cell beside has three lines: only a fourth one needs room.
    EXPECT_EQ(shifts(layout, "Shelves", 14), Shifts());
    // The new line would stand at 700 - 42 = 658, on the row of the counter. The upper row already
    // reached down to 672, so what is below moves by the missing 14 points and not by 42.
    EXPECT_EQ(shifts(layout, "Shelves", 42),
              (Shifts{{"Counter", -14}, {"180.00", -14}, {"Payable within a fortnight.", -14}}));
    EXPECT_EQ(shifts(layout, "Page 1", 14), (Shifts{{"Page 1", 14}})) << "stands on the page";
}

// Nothing stands beside it up to the margin.
TEST(WhiteSpace, ATitlePushesAllColumnsBelowIt) {
    std::vector<Word> words{{20, 720, "Record of the meeting"}};
    for (const double left : {20, 320}) {
        for (int line = 0; line < 4; ++line)
            words.push_back({left, 700 - 12.0 * line, line == 3 ? "until it ends." : sentence});
    }
    // Each column is a block of its own, so both have to go down, although the title begins at the
    // edge of the left one.
    EXPECT_EQ(count_moved(read(words)), 2);
}

// Three paragraphs on the left, and beside them three others; the second one of these is `shorter`
// by some lines, but the third ones begin together again.
TEST(WhiteSpace, OnlyColumnsThatWaitForEachOtherMoveTogether) {
    for (const int shorter : {0, 1}) {
        std::vector<Word> words;
        for (const int first : {700, 640, 580}) {
            for (int line = 0; line < 4; ++line) {
                const char* text = line == 3 ? "until it ends." : sentence;
                words.push_back({20, first - 12.0 * line, text});
                // With shorter = 1 the right paragraph that begins at 640 ends at 616 instead of
                // 604. The next ones still begin at 580 on both sides, and this common start after
                // unequal ends is what tells rows from plain columns.
                const int last = first == 640 ? 3 - shorter : 3;
                if (line <= last)
                    words.push_back(
                        {320, first - 12.0 * line, line == last ? "until it ends." : sentence});
            }
        }
        const pdf::PageTextLayout layout = read(words);
        ASSERT_EQ(layout.size(), 6U);
        EXPECT_EQ(layout.back().place.in_table.has_value(), shorter > 0) << "columns have no rows";
        const std::size_t moving = count_moved(layout);
        // In rows, the second and third paragraphs of both columns go down, which makes four; in
        // separate columns, just the two below the grown one.
        EXPECT_EQ(moving, shorter ? 4 : 2) << (shorter ? "two languages" : "a newspaper");
    }
}

// Three paragraphs on the left, and beside them three others, all equally long.
TEST(WhiteSpace, OnlyColumnsThatWereWrittenRowByRowMoveTogether) {
    for (const bool are_rows : {false, true}) {
        std::vector<Word> words;
        const auto add = [&](double left, int first) {
            for (int line = 0; line < 4; ++line)
                words.push_back(
                    {left, first - 12.0 * line, line == 3 ? "until it ends." : sentence});
        };
        // Both orders fill the same six places. Number 3, for example, goes to 320 and 640 when
        // written in rows, but to 320 and 700 when written in columns, so nothing but the order of
        // the words can decide.
        for (const int place : {0, 1, 2, 3, 4, 5})
            add((are_rows ? place % 2 : place / 3) ? 320 : 20,
                700 - 60 * (are_rows ? place / 2 : place % 3));
        const pdf::PageTextLayout layout = read(words);
        ASSERT_EQ(layout.size(), 6U);
        EXPECT_EQ(layout.back().place.in_table.has_value(), are_rows) << "columns have no rows";
        const std::size_t moving = count_moved(layout);
        EXPECT_EQ(moving, are_rows ? 4 : 2) << (are_rows ? "two languages" : "a newspaper");
    }
}

// All lines of both stand beside each other, as in a table; but each column is read alone.
TEST(WhiteSpace, TheColumnsOfACurriculumVitaeMoveAlone) {
    std::vector<Word> words;
    const auto add = [&](double x, std::initializer_list<const char*> lines) {
        double y = 700;
        for (const char* line : lines) {
            // An empty text writes nothing but still takes the height of a line, which makes the
            // gaps between entries. They fall on different heights: 676 and 628 on the left, 652
            // and 604 on the right.
            if (*line) words.push_back({x, y, line});
            y -= 12;
        }
    };
    add(50, {"Phone", "0047 55 01", "", "Languages", "Norwegian", "English", "", "Skills",
             "Bookkeeping", "Payroll"});
    add(200, {"Head of accounts", "2019 until today", sentence, "for the board.", "", "Accountant",
              "2012 to 2019", "Kept the ledgers.", "", "Business school", "2008 to 2012"});
    // The new line at 676 fills the gap, and the texts below go down by its full 12 points. An
    // entry from the right column in the map would mean that the two were taken for a table.
    EXPECT_EQ(
        shifts(read(words), "Phone\n0047 55 01", 12),
        (Shifts{{"Languages\nNorwegian\nEnglish", -12}, {"Skills\nBookkeeping\nPayroll", -12}}));
}

// They are read one after the other as well, but line for line.
TEST(WhiteSpace, NamesStayBesideWhatIsSaidOfEach) {
    std::vector<Word> words;
    // The first entry names std::tuple because the type of the list is deduced from it; the bare
    // braces after it are then converted.
    for (const auto& [y, name, value] : {std::tuple(700.0, "Invoice date", "11 March"),
                                         {683.0, "Payment", "in advance"},
                                         {652.0, "Due date", "12 March"}}) {
        words.push_back({50, y, name});
        words.push_back({150, y, value});
    }
    // The rows are 17 and 31 points apart, yet both parts of each lower row go down by the same
    // 12. The name beside the grown value stays.
    EXPECT_EQ(
        shifts(read(words), "11 March", 12),
        (Shifts{{"Payment", -12}, {"in advance", -12}, {"Due date", -12}, {"12 March", -12}}));
}

TEST(WhiteSpace, ListsHaveRowsWithoutLinesAndFigures) {
    const pdf::PageTextLayout layout = read({{50, 700, "Italian"},
                                             {150, 700, "mother tongue"},
                                             {50, 682, "English"},
                                             {150, 682, "fluent (C1)"},
                                             {50, 664, "German"},
                                             {150, 664, "good (B2)"}});
    EXPECT_EQ(shifts(layout, "fluent (C1)", 12), (Shifts{{"German", -12}, {"good (B2)", -12}}));
}

// They are printed on a sheet of stickers.
TEST(WhiteSpace, LabelsKeepTheirPlaces) {
    const pdf::PageTextLayout layout = read({{50, 700, "Ann Dale"},
                                             {50, 688, "Mill Lane 5"},
                                             {50, 676, "Wells"},
                                             {50, 628, "Swan Garage"},
                                             {50, 616, "Unit 3"},
                                             {50, 604, "Upper Mill"},
                                             {50, 592, "Upton"},
                                             {50, 556, "Tom Finch"},
                                             {50, 544, "Harbour 12"},
                                             {50, 532, "Upton"}});
    EXPECT_EQ(shifts(layout, "Ann Dale\nMill Lane 5\nWells", 12), Shifts());
    EXPECT_EQ(shifts(layout, "Ann Dale\nMill Lane 5\nWells", 24).size(), 2U);
}

TEST(WhiteSpace, NotesGoWithTheTextBesideThem) {
    const pdf::PageTextLayout layout = read({{150, 700, sentence},
                                             {150, 686, sentence},
                                             {150, 672, "until it ends."},
                                             {150, 640, sentence},
                                             {150, 626, "until the end."},
                                             {50, 700, "See clause 1"},
                                             {50, 640, "See clause 2"}});
    const std::string text = std::string(sentence) + "\n";
    // The second note begins at 640 like the paragraph beside it and goes down with it; the first
    // note stands beside the grown text and stays.
    EXPECT_EQ(shifts(layout, text + text + "until it ends.", 14),
              (Shifts{{text + "until the end.", -14}, {"See clause 2", -14}}));
}

TEST(WhiteSpace, ARowGrowsOnceForAllItsCells) {
    const pdf::PageTextLayout layout = read(
        {{50, 700, "Shelves"}, {300, 700, "350.00"}, {50, 680, "Counter"}, {300, 680, "180.00"}});
    // Ends the test at once if the words were read otherwise, since the numbers below pick blocks
    // and lines by their position.
    ASSERT_EQ(layout.size(), 4U);
    MovingPage page = page_of(layout);
    EXPECT_TRUE(page.make_room(grown(layout, 0, 12)));
    // This call finds the lower row already 12 points down from the first one. The cells share
    // their row, so the larger need counts and the result is 24, not 12 + 24 = 36.
    EXPECT_TRUE(page.make_room(grown(layout, 1, 24)));
    EXPECT_NEAR(page.page().lines[2].shift, -24, 0.01);
    EXPECT_NEAR(page.page().lines[3].shift, -24, 0.01);
}

}  // namespace
}  // namespace orvan::edit

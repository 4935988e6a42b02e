/*
 * Checks which texts of a page make way, and how far, when one of them grows. Pages are made of
 * words at places in points, with y rising up the page, so a negative shift goes down. A growth is
 * set on a part, settle() works out the shifts of all, and only then are they read. Many tests do
 * this through shifts(); those that count parts or let two of them grow set the growth themselves.
 */
#include "edit/moving_parts.h"

#include <gtest/gtest.h>

#include <map>

#include "support/page_of_words.h"

namespace orvan::edit {
namespace {

constexpr const char* sentence = "these words fill a line of running text up to its edge and go on";

// By how much which texts move up when one of them gets longer by so many points.
std::map<std::string, double> shifts(const pdf::PageTextLayout& layout, const std::string& changed,
                                     double growth) {
    // Holds only texts that move, so an empty map means that all stayed where they were.
    std::map<std::string, double> moved;
    const auto own = std::ranges::find(layout, changed, text_of);
    // A misspelt text gives an entry that no test expects, so it cannot pass for a page on which
    // nothing moves.
    if (own == layout.end()) return {{"not found", 0}};
    MovingParts parts(layout, zone_of(own->place));
    // The sign turns around: callers say how much longer the text gets, while the parts count
    // downwards as negative. A growth of 14 is set as -14.
    parts.find(*own)->growth = -growth;
    parts.settle();
    for (const pdf::TextBlock& text : layout) {
        if (const double shift = parts.shift_of(text); shift != 0) moved[text_of(text)] = shift;
    }
    return moved;
}
using Shifts = std::map<std::string, double>;

TEST(MovingParts, WholeRowsMakeWay) {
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
    // The cell beside reaches two lines, or 28 points, further down than "Shelves". Of the 42
    // points only the 14 beyond that push the rows below, and the paragraph under the table goes
    // with them.
    EXPECT_EQ(shifts(layout, "Shelves", 42),
              (Shifts{{"Counter", -14}, {"180.00", -14}, {"Payable within a fortnight.", -14}}));
    // A text at the foot of the page has no room below, so it moves up by what it grows.
    EXPECT_EQ(shifts(layout, "Page 1", 14), (Shifts{{"Page 1", 14}})) << "stands on the page";
}

// One cell reaches over the first two rows, the next one over the second and the third.
TEST(MovingParts, RowsGrowBesideCellsThatReachOverSeveral) {
    // The first rectangle is a strip over the table. The rows below it begin at 720, 700 and 680
    // and are 20 points high; a rectangle of 40 reaches over two of them.
    std::string lines = "50 720 300 20 re S ";
    const char* cells[] = {"50 700", "50 680", "50 660"};
    for (const char* cell : cells)
        lines += cell + std::string(" 100 20 re S ");
    lines += "150 680 100 40 re S 150 660 100 20 re S 250 700 100 20 re S 250 660 100 40 re S";
    const pdf::PageTextLayout layout = read({{60, 707, "8.00"},
                                             {160, 707, "workshops"},
                                             {160, 695, "in the hall"},
                                             {260, 707, "History"},
                                             {60, 687, "8.55"},
                                             {260, 675, "Museum"},
                                             {60, 667, "9.50"},
                                             {160, 667, "Music"}},
                                            lines);
    const Shifts others{{"9.50", -12}, {"Music", -12}};
    Shifts below_second = others;
    below_second["Museum"] = -6;  // stays in the middle of its cell
    // The cell takes up 8 of the 20 points itself: its last line stands 15 above its lower edge,
    // where the texts of one line stand 7 above theirs. The remaining 12 lengthen the second row,
    // so "8.55" stays at its top, and "Museum", whose cell gets longer by 12, goes down by half.
    EXPECT_EQ(shifts(layout, "workshops\nin the hall", 20), below_second);
    Shifts below_first = others;
    // merge() only adds texts that are not in the map yet. When the first row grows, the second
    // one moves as a whole, so "Museum" goes down by all 12 points and not by half.
    below_first.merge(Shifts{{"8.55", -12}, {"Museum", -12}});
    EXPECT_EQ(shifts(layout, "History", 12), below_first);
}

// Without lines around its cells, other rows tell where they stand.
TEST(MovingParts, CellsStayInTheMiddleOfTheirRow) {
    // The first row shows how cells are set: its label has lines at 700 and 688, and the other
    // cells stand at 694, halfway between them. In the row of "Lesson" all stand level, which
    // alone would not tell the middle from the top.
    const pdf::PageTextLayout layout = read({{50, 700, "Tuning of a piano, with"},
                                             {50, 688, "new strings if it needs them"},
                                             {220, 694, "90 minutes"},
                                             {320, 694, "120.00"},
                                             {50, 670, "Lesson"},
                                             {220, 670, "45 minutes"},
                                             {320, 670, "35.00"},
                                             {50, 652, "Hire"},
                                             {220, 652, "one month"},
                                             {320, 652, "60.00"}});
    // The row gets longer by 12, so its other cells go down by 6 to stay in the middle, and the
    // row below by all 12.
    EXPECT_EQ(
        shifts(layout, "Lesson", 12),
        (Shifts{
            {"45 minutes", -6}, {"35.00", -6}, {"Hire", -12}, {"one month", -12}, {"60.00", -12}}));
}

// Times on one ground, and a cell over two rows: the others stand in their cells as its text does.
TEST(MovingParts, RowsOfColouredCellsKeepTheirTextsInPlace) {
    // The first rectangle is the single ground behind all times, so no edges part their rows. The
    // last one, from 611 to 670, is the cell that reaches over the second and the third row.
    const std::string colours =
        "0.8 g 50 580 100 120 re f 0.6 g 151 671 99 29 re f 251 671 99 29 re f "
        "0.7 g 151 641 99 29 re f 151 611 99 29 re f 151 580 99 30 re f 251 580 99 30 re f "
        "0.9 g 251 611 99 59 re f ";
    for (const bool is_in_middle : {true, false}) {
        // 636 lies halfway between the rows at 651 and 621, so "Hike" stands in the middle of its
        // cell; at 651 it stands level with the upper row.
        const double tall = is_in_middle ? 636 : 651;
        const pdf::PageTextLayout layout = read({{60, 681, "Time"},
                                                 {160, 681, "Monday"},
                                                 {260, 681, "Tuesday"},
                                                 {60, 651, "8.00"},
                                                 {160, 651, "German"},
                                                 {260, tall, "Hike"},
                                                 {60, 621, "9.00"},
                                                 {160, 621, "Maths"},
                                                 {60, 591, "10.00"},
                                                 {160, 591, "Choir"},
                                                 {260, 591, "Music"}},
                                                colours);
        Shifts moved{{"9.00", -12}, {"Maths", -12}, {"10.00", -12}, {"Choir", -12}, {"Music", -12}};
        // Only texts in the middle follow their cell as it gets longer, by half of the 12 points.
        // "8.00" has no cell of its own to show this and does as "Hike" does. Otherwise both keep
        // their places.
        if (is_in_middle) moved.merge(Shifts{{"8.00", -6}, {"Hike", -6}});
        EXPECT_EQ(shifts(layout, "German", 12), moved);
    }
}

// Three paragraphs on the left, and beside them three others; the second one of these is `shorter`
// by some lines, but the third ones begin together again.
TEST(MovingParts, OnlyColumnsThatWaitForEachOtherMoveTogether) {
    for (const int shorter : {0, 1}) {
        std::vector<Word> words;
        for (const int first : {700, 640, 580}) {
            for (int line = 0; line < 4; ++line) {
                const char* text = line == 3 ? "until it ends." : sentence;
                words.push_back({20, first - 12.0 * line, text});
                // Only the paragraph that begins at 640 gets shorter. With one line less it ends
                // at 616 instead of 604, but the next still begins at 580, level with the one on
                // the left.
                const int last = first == 640 ? 3 - shorter : 3;
                if (line <= last)
                    words.push_back(
                        {320, first - 12.0 * line, line == last ? "until it ends." : sentence});
            }
        }
        const pdf::PageTextLayout layout = read(words);
        ASSERT_EQ(layout.size(), 6U);
        // The uneven gap is what makes the columns a table: with equal paragraphs no text may have
        // a place in one.
        EXPECT_EQ(layout.back().place.in_table.has_value(), shorter > 0) << "columns have no rows";
        MovingParts parts(layout, {});
        parts.texts().front()->growth = -12;
        parts.settle();
        const auto moving = std::ranges::count(parts.texts(), -12, &PagePart::shift);
        // Of the six texts the first one grows. In rows, both texts of the two rows below move,
        // which makes 4; in plain columns only the 2 below it in its own column.
        EXPECT_EQ(moving, shorter ? 4 : 2) << (shorter ? "two languages" : "a newspaper");
    }
}

// Three paragraphs on the left, and beside them three others, all equally long.
TEST(MovingParts, OnlyColumnsThatWereWrittenRowByRowMoveTogether) {
    for (const bool are_rows : {false, true}) {
        std::vector<Word> words;
        const auto add = [&](double left, int first) {
            for (int line = 0; line < 4; ++line)
                words.push_back(
                    {left, first - 12.0 * line, line == 3 ? "until it ends." : sentence});
        };
        // Both pages have the same lines in the same places, and only the order in which they are
        // written differs. Place 3 is the second paragraph on the right when written by rows, and
        // the first on the right when written by columns.
        for (const int place : {0, 1, 2, 3, 4, 5})
            add((are_rows ? place % 2 : place / 3) ? 320 : 20,
                700 - 60 * (are_rows ? place / 2 : place % 3));
        const pdf::PageTextLayout layout = read(words);
        ASSERT_EQ(layout.size(), 6U);
        // Equal paragraphs look alike either way, so the order of writing has to decide whether
        // they stand in a table.
        EXPECT_EQ(layout.back().place.in_table.has_value(), are_rows) << "columns have no rows";
        MovingParts parts(layout, {});
        parts.texts().front()->growth = -12;
        parts.settle();
        const auto moving = std::ranges::count(parts.texts(), -12, &PagePart::shift);
        EXPECT_EQ(moving, are_rows ? 4 : 2) << (are_rows ? "two languages" : "a newspaper");
    }
}

// All lines of both stand beside each other, as in a table; but each column is read alone.
TEST(MovingParts, TheColumnsOfACurriculumVitaeMoveAlone) {
    std::vector<Word> words;
    const auto add = [&](double x, std::initializer_list<const char*> lines) {
        double y = 700;
        for (const char* line : lines) {
            // An empty text writes nothing but still takes up a line. This parts the paragraphs
            // and keeps both columns on the same steps of 12 points.
            if (*line) words.push_back({x, y, line});
            y -= 12;
        }
    };
    add(50, {"Phone", "0047 55 01", "", "Languages", "Norwegian", "English", "", "Skills",
             "Bookkeeping", "Payroll"});
    add(200, {"Head of accounts", "2019 until today", sentence, "for the board.", "", "Accountant",
              "2012 to 2019", "Kept the ledgers.", "", "Business school", "2008 to 2012"});
    // Nothing on the right may appear here, though its lines stand level with those that move.
    EXPECT_EQ(
        shifts(read(words), "Phone\n0047 55 01", 12),
        (Shifts{{"Languages\nNorwegian\nEnglish", -12}, {"Skills\nBookkeeping\nPayroll", -12}}));
}

// They are read one after the other as well, but line for line.
TEST(MovingParts, NamesStayBesideWhatIsSaidOfEach) {
    std::vector<Word> words;
    // The first entry names the type, which the others take over. The rows are 17 and then 31
    // points apart, so they are not evenly spaced.
    for (const auto& [y, name, value] : {std::tuple(700.0, "Invoice date", "11 March"),
                                         {683.0, "Payment", "in advance"},
                                         {652.0, "Due date", "12 March"}}) {
        words.push_back({50, y, name});
        words.push_back({150, y, value});
    }
    // "Invoice date" stands in the row that grows and keeps its place; both cells of each row
    // below move.
    EXPECT_EQ(
        shifts(read(words), "11 March", 12),
        (Shifts{{"Payment", -12}, {"in advance", -12}, {"Due date", -12}, {"12 March", -12}}));
}

TEST(MovingParts, ListsHaveRowsWithoutLinesAndFigures) {
    const pdf::PageTextLayout layout = read({{50, 700, "Italian"},
                                             {150, 700, "mother tongue"},
                                             {50, 682, "English"},
                                             {150, 682, "fluent (C1)"},
                                             {50, 664, "German"},
                                             {150, 664, "good (B2)"}});
    EXPECT_EQ(shifts(layout, "fluent (C1)", 12), (Shifts{{"German", -12}, {"good (B2)", -12}}));
}

// The row grows by the larger of the two, 24, and not by their sum of 36.
TEST(MovingParts, ARowGrowsOnceForAllItsCells) {
    const pdf::PageTextLayout layout = read(
        {{50, 700, "Shelves"}, {300, 700, "350.00"}, {50, 680, "Counter"}, {300, 680, "180.00"}});
    MovingParts parts(layout, {});
    // The indices below rely on four separate texts, the first two of them in the upper row.
    ASSERT_EQ(parts.texts().size(), 4U);
    parts.texts()[0]->growth = -12;
    parts.texts()[1]->growth = -24;
    parts.settle();
    EXPECT_EQ(parts.texts()[2]->shift, -24);
    EXPECT_EQ(parts.texts()[3]->shift, -24);
}

// They are printed on a sheet of stickers.
TEST(MovingParts, LabelsKeepTheirPlaces) {
    // The labels begin 72 points apart, at 700, 628 and 556. The second has four lines and leaves
    // 36 points down to the third; the first has three and leaves 48.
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
    // A fourth line at 664 leaves 36 points, as much as below the second label, so nothing has to
    // move. A fifth would leave only 24, and then both labels below move.
    EXPECT_EQ(shifts(layout, "Ann Dale\nMill Lane 5\nWells", 12), Shifts());
    EXPECT_EQ(shifts(layout, "Ann Dale\nMill Lane 5\nWells", 24).size(), 2U);
}

// The notes are written after all paragraphs, so only their height on the page ties them to a
// text. The first note stands beside the paragraph that grows and stays; the second goes down with
// its own.
TEST(MovingParts, NotesGoWithTheTextBesideThem) {
    const pdf::PageTextLayout layout = read({{150, 700, sentence},
                                             {150, 686, sentence},
                                             {150, 672, "until it ends."},
                                             {150, 640, sentence},
                                             {150, 626, "until the end."},
                                             {50, 700, "See clause 1"},
                                             {50, 640, "See clause 2"}});
    // The lines of a text are joined by line breaks in the keys that shifts() returns.
    const std::string text = std::string(sentence) + "\n";
    EXPECT_EQ(shifts(layout, text + text + "until it ends.", 14),
              (Shifts{{text + "until the end.", -14}, {"See clause 2", -14}}));
}

}  // namespace
}  // namespace orvan::edit

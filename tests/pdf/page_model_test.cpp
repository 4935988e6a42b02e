/*
 * Draws small pages, reads them back as a PageTextLayout and checks how letters become words,
 * lines and blocks, of what kind each block is, which cell of a table it fills and how far its
 * lines may reach. Pages are mostly given to read as words with coordinates, as raw drawing
 * operators, or as both. told, texts_of and cells_of flatten a layout into strings in reading
 * order, so that a whole page is compared at once. The order of the words in a list is part of the
 * input, as several tests turn on what was written after what.
 */
#include "pdf/text/page_model.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <set>

#include "support/page_of_words.h"

namespace orvan::pdf {
namespace {

// Each block with the first letters of what it is.
std::vector<std::string> told(const PageTextLayout& layout) {
    // The numeric value of the kind is the index, so these names have to follow the order of the
    // enumerators, with one name for each of them.
    constexpr const char* kinds[] = {"run",  "item", "cell", "label", "entry",
                                     "note", "mark", "head", "foot"};
    std::vector<std::string> blocks;
    for (const TextBlock& block : layout)
        blocks.push_back(std::string(kinds[static_cast<int>(block.place.kind)]) + " " +
                         text_of(block));
    return blocks;
}

// Each letter is a text of its own.
std::string spelled(const std::string& text, int size, double x, double y) {
    // Tm places the first letter, and each Tj then moves on by the width of its own letter, so the
    // letters stand as they would in one text. They go between the parentheses as they are: the
    // text must hold no parenthesis and no backslash.
    std::string content = "BT /F1 " + std::to_string(size) + " Tf 1 0 0 1 " + std::to_string(x) +
                          " " + std::to_string(y) + " Tm ";
    for (const char letter : text)
        content += std::string("(") + letter + ") Tj ";
    return content + "ET ";
}

// Some programs draw the whole row of a table as one text.
TEST(PageModel, CellsOfOneTextAreBlocksOfTheirOwn) {
    // Numbers within a TJ array are thousandths of the font size, and a negative one moves to the
    // right: at size 10, -7000 leaves a gap of 70 and -900 one of 9.
    const auto row = [](int y, const std::string& shown) {
        return "BT /F1 10 Tf 50 " + std::to_string(y) + " Td [" + shown + "] TJ ET ";
    };
    // Three uprights at 50, 230 and 290 and three level lines at 670, 695 and 720 make two columns
    // and two rows. The lines are filled rectangles, half a point thin.
    const std::string table =
        "50 670 .5 50 re f 230 670 .5 50 re f 290 670 .5 50 re f "
        "50 670 240 .5 re f 50 695 240 .5 re f 50 720 240 .5 re f ";
    // The width of a gap does not decide by itself. A gap of 5 parts the two long numbers
    // 2,753,438 and 2,799,250, yet the same 5 within "24 500,00" only sets off the thousands, and
    // 9 parts 12 from 345.
    const struct {
        const char* what;
        // A drawn blank speaks for a sentence. In the line stretched on both sides of its blanks,
        // the white is 10 + 2.78 + 10 = 22.78 wide and the words stay together; 23 without a blank
        // makes three cells.
        std::string drawn;
        // The amounts in two rows end at the same place: "Fresh fish" is 43.9 wide, so 50 + 43.9 +
        // 90 + 30.58 = 214.48, and "Old corn" gives 50 + 37.79 + 101.67 + 25.02 = 214.48. They are
        // cells all the same.
        std::vector<std::string> texts;
    } cases[] = {
        {"wide gaps", row(700, "(Peces vivos) -7000 (1) -3000 (25)"), {"Peces vivos", "1", "25"}},
        {"numbers that stand apart",
         row(700, "(Fish) -9000 (12) -900 (345)"),
         {"Fish", "12", "345"}},
        {"long numbers that stand closer",
         row(700, "(Fish) -9000 (2,753,438) -500 (2,799,250)"),
         {"Fish", "2,753,438", "2,799,250"}},
        {"a number whose thousands stand apart", row(700, "(24) -500 (500,00)"), {"24 500,00"}},
        {"a blank between two numbers", row(700, "(Call 918 492 4745)"), {"Call 918 492 4745"}},
        {"a line stretched to its edges",
         "20 Tw " + row(700, "(one two three)"),
         {"one two three"}},
        {"a line stretched on both sides of its blanks",
         row(700, "(one) -1000 ( ) -1000 (two) -1000 ( ) -1000 (three)"),
         {"one two three"}},
        {"cells that stand as far apart, without blanks",
         row(700, "(one) -2300 (two) -2300 (three)"),
         {"one", "two", "three"}},
        {"amounts that end together, as lines do that are stretched to one edge",
         row(700, "(Fresh fish) -9000 (180.00)") + row(680, "(Old corn) -10167 (65.00)"),
         {"Fresh fish", "180.00", "Old corn", "65.00"}},
        {"cells upside down",
         "BT /F1 10 Tf -1 0 0 -1 300 700 Tm [(one) -2300 (two) -2300 (three)] TJ ET ",
         {"one", "two", "three"}},
        {"the end of one cell and the beginning of the next",
         table + "BT /F1 10 Tf 220 680 Td 9.44 Tc (41) Tj 0 Tc 20.56 0 Td (2.50) Tj ET",
         {"4", "12.50"}},
        {"a box for each letter",
         table + "BT /F1 10 Tf 220 680 Td 9.44 Tc (41) Tj 0 Tc 40 0 Td (2.50) Tj ET",
         {"41", "2.50"}},
    };
    // The last two cases draw 41 with 9.44 of extra room, so the 4 stands at 220 and the 1 at 220
    // + 5.56 + 9.44 = 235, on the other side of the upright at 230. The 1 ends at 240.56. Where
    // 2.50 begins right there, the two make 12.50; where it begins at 260, the 41 is one number
    // with a box for each digit.
    for (const auto& test : cases) {
        std::vector<std::string> texts;
        for (const TextBlock& block : read({}, test.drawn))
            texts.push_back(text_of(block));
        EXPECT_EQ(texts, test.texts) << test.what;
    }
}

// What counts is where letters stand: programs draw no blanks, take their width back, or space
// letters as far as others do words.
TEST(PageModel, WordsArePartedWherePeopleSeeBlanks) {
    // A gap is judged by the other gaps of its line: 1.6 between whole words parts them, while 1.5
    // between all letters of "Water bill" parts none. Where a word spacing of -2.7 takes back
    // nearly all of a blank that is 2.78 wide, nobody sees it, and "nor thern" is one word.
    const struct {
        // The text (yt) holds the end of one word and the beginning of the next. The y stands
        // right behind "wh" at 108.3; 5 + 5.4 further, at 118.7, comes the t, which ends at
        // 121.48, where "he water" begins at 121.5.
        const char* drawn;
        const char* text;
    } cases[] = {
        {"(The ) Tj -2.7 Tw (nor thern) Tj 0 Tw ( path) Tj", "The northern path"},
        {"(explained wh) Tj 58.3 0 Td 5.4 Tc (yt) Tj 0 Tc 13.2 0 Td (he water) Tj",
         "explained why the water"},
        {"[(W)-150(a)-150(t)-150(e)-150(r)-150( )-150(b)-150(i)-150(l)-150(l)] TJ", "Water bill"},
        {"1.5 Tc (Water bill) Tj", "Water bill"},
        {"[(Water)-160(bill)-160(of)-160(May)] TJ", "Water bill of May"},
        {"[(A)-278(w)10(ord)-278(in)-278(a)-278(line)] TJ", "A word in a line"},
    };
    // The texts of all blocks are run together, so this checks the blanks and leaves open how many
    // blocks there are.
    for (const auto& [drawn, text] : cases) {
        std::string all;
        for (const TextBlock& block :
             read({}, "BT /F1 10 Tf 50 700 Td " + std::string(drawn) + " ET "))
            all += text_of(block);
        EXPECT_EQ(all, text) << drawn;
    }
}

// Lines that are as thick as the cells between them are high.
TEST(PageModel, TinyTablesHaveRows) {
    // The text is 2 high in rows of 3, and the uprights at 50, 150 and 250 part two columns.
    constexpr int count = 5, height = 3;
    std::string drawn = "50 185 .2 15 re f 150 185 .2 15 re f 250 185 .2 15 re f ";
    // One line more than there are rows: six of them, from 200 down to 185, close five rows.
    for (int row = 0; row <= count; ++row)
        drawn += "50 " + std::to_string(200 - row * height) + " 200 .2 re f ";
    for (int row = 1; row <= count; ++row)
        drawn += "BT /F1 2 Tf 52 " + std::to_string(200 - row * height) +
                 ".8 Td (Row) Tj 100 0 Td (7.50) Tj ET ";
    // Cells come row by row with two in each, so cell / 2 is the row: cells 0 and 1 are in row 0,
    // cells 8 and 9 in row 4. A span whose ends are equal covers a single row.
    std::uint32_t cell = 0;
    for (const TextBlock& block : read({}, drawn)) {
        ASSERT_TRUE(block.place.in_table);
        EXPECT_EQ(block.place.in_table->rows, (TableSpan{cell / 2, cell / 2}));
        ++cell;
    }
    // Without this an empty layout would pass, as the loop above would have nothing to check.
    EXPECT_EQ(cell, 2 * count);
}

TEST(PageModel, LinesBesideATallTextStayApart) {
    // The baseline does not tell to which line a tall letter belongs: the initial W stands on 700,
    // next to the second line on 701, but it has to be read with the first one on 713, which is
    // level with its upper part.
    const struct {
        const char* what;
        // The 2 on 706 and the i on 697 both begin at 84.5, so their left edges give no order; the
        // upper one is read first.
        std::string drawn;
        std::vector<std::string> texts;
    } cases[] = {
        {"a title on the right, painted first",
         spelled("INVOICE", 30, 400, 700) + spelled("Sammy Stone", 10, 50, 712) +
             spelled("sammy.stone@example.com", 10, 50, 700),
         {"Sammy Stone\nsammy.stone@example.com", "INVOICE"}},
        {"an initial",
         spelled("W", 30, 50, 700) + spelled("e write to you about it", 10, 80, 713) +
             spelled("and hope that you are well", 10, 80, 701),
         {"We write to you about it", "and hope that you are well"}},
        {"a form on the word DRAFT",
         "BT /F1 60 Tf 60 690 Td (DRAFT) Tj ET " + spelled("Add lines 1 and 2", 8, 50, 720) +
             spelled("Add lines 3 and 4", 8, 50, 700),
         {"Add lines 1 and 2", "DRAFT", "Add lines 3 and 4"}},
        {"raised and lowered letters",
         spelled("area x", 12, 50, 700) + spelled("2", 7, 84.5, 706) + spelled("i", 7, 84.5, 697) +
             spelled("is known", 12, 92, 700),
         {"area x2i is known"}},
    };
    // DRAFT rises from 690 past both small lines on 700 and 720. It may not swallow them or join
    // them to each other, and it is read between them.
    for (const auto& [what, drawn, texts] : cases) {
        std::vector<std::string> found;
        for (const TextBlock& block : read({}, drawn))
            found.push_back(text_of(block));
        EXPECT_EQ(found, texts) << what;
    }
}

// It begins with a small letter and ends without a full stop, so copies below each other read as
// one sentence. At size 10 it is about 269 wide: set at 50, it ends near 319.
constexpr const char* sentence = "these words fill a line of running text up to its edge and go on";

TEST(PageModel, TellsWhatTextsAre) {
    // Each expected string begins with the kind, so a case checks at once where blocks are cut, in
    // which order they are read and what they are taken for. No lines are drawn in these cases;
    // places, words and the order of writing are all there is to go by.
    const struct {
        // Columns may stand hardly further apart than words: "Toner black" ends near 102.2 and
        // 41.75 begins at 107.9, less than 6 behind it. What holds the column together is that its
        // amounts end at one place, 107.9 + 25.02 = 132.92 and 113.4 + 19.46 = 132.86.
        const char* what;
        // A heading need not stand above its figures. 24.50 and 4.00 both end at 315.02, while
        // their heading Rate begins at 230 and ends near 251, before either of them begins. It is
        // still a cell of that table.
        std::vector<Word> words;
        // The number of lines does not make a run. A sentence broken by the width of a narrow
        // column is one, whereas an address, a verse and an index of as many lines are labels,
        // because each of their lines was ended on purpose.
        std::vector<std::string> blocks;
    } cases[] = {
        {"amounts without lines, and a sentence right below them",
         {{50, 700, "Survey of the plot"},
          {300, 700, "350.00"},
          {50, 686, "Drawings"},
          {300, 686, "180.00"},
          {50, 672, "Together"},
          {300, 672, "530.00"},
          {50, 658, "Payable within a fortnight."}},
         {"cell Survey of the plot", "cell 350.00", "cell Drawings", "cell 180.00", "cell Together",
          "cell 530.00", "run Payable within a fortnight."}},
        {"the currency in a column of its own",
         {{50, 700, "Sum"},
          {300, 700, "$"},
          {350, 700, "18.60"},
          {50, 686, "Tax"},
          {300.4, 686, "$"},
          {350, 686, "3.90"},
          {50, 672, "Total"},
          {301, 672, "$"},
          {350, 672, "22.50"}},
         {"cell Sum", "cell $", "cell 18.60", "cell Tax", "cell $", "cell 3.90", "cell Total",
          "cell $", "cell 22.50"}},
        {"columns as close as words, and their headings",
         {{50, 714, "Goods"},
          {108, 714, "Price"},
          {143.4, 714, "Sum"},
          {50, 700, "Paper A4"},
          {113.4, 700, "4.50"},
          {143.4, 700, "54.00"},
          {50, 686, "Toner black"},
          {107.9, 686, "41.75"},
          {143.4, 686, "83.50"},
          {50, 672, "Folders"},
          {113.4, 672, "0.95"},
          {143.4, 672, "28.50"}},
         {"cell Goods", "cell Price", "cell Sum", "cell Paper A4", "cell 4.50", "cell 54.00",
          "cell Toner black", "cell 41.75", "cell 83.50", "cell Folders", "cell 0.95",
          "cell 28.50"}},
        {"rows of several lines",
         {{50, 700, "Shelves"},
          {300, 700, "350.00"},
          {50, 686, "made of oak"},
          {50, 672, "Counter"},
          {300, 672, "180.00"},
          {50, 658, "repaired"}},
         {"cell Shelves\nmade of oak", "cell 350.00", "cell Counter\nrepaired", "cell 180.00"}},
        {"an amount with its currency below it, where another cell has two lines as well",
         {{20, 716, "No"},
          {50, 716, "Work"},
          {230, 716, "Unit"},
          {260, 716, "Rate"},
          {310, 716, "Amount"},
          {20, 700, "1"},
          {50, 700, "Painting the walls twice, white,"},
          {230, 700, "m"},
          {260, 700, "9.80"},
          {310, 700, "828.10"},
          {50, 684, "Kitchen and hall"},
          {334, 684, "$"},
          {20, 660, "2"},
          {50, 660, "Doors"},
          {230, 660, "pc."},
          {260, 660, "65.00"},
          {301, 660, "$ 260.00"}},
         {"cell No", "cell Work", "cell Unit", "cell Rate", "cell Amount", "cell 1",
          "cell Painting the walls twice, white,\nKitchen and hall", "cell m", "cell 9.80",
          "cell 828.10\n$", "cell 2", "cell Doors", "cell pc.", "cell 65.00", "cell $ 260.00"}},
        {"numbers of items in a column whose heading ends near the next one",
         {{50, 714, "No."},
          {72, 714, "Work"},
          {160, 714, "Unit"},
          {220, 714, "Price"},
          {50, 700, "1.1"},
          {72, 700, "Cleaning"},
          {160, 700, "8 h"},
          {220, 700, "350.00"},
          {50, 686, "1.2"},
          {72, 686, "Painting"},
          {160, 686, "4 h"},
          {220, 686, "180.00"},
          {50, 672, "1.3"},
          {72, 672, "Waste"},
          {160, 672, "2 bags"},
          {220, 672, "20.00"},
          {50, 640, "Prices without tax, as in our list of May"}},
         {"cell No.", "cell Work", "cell Unit", "cell Price", "cell 1.1", "cell Cleaning",
          "cell 8 h", "cell 350.00", "cell 1.2", "cell Painting", "cell 4 h", "cell 180.00",
          "cell 1.3", "cell Waste", "cell 2 bags", "cell 20.00",
          "label Prices without tax, as in our list of May"}},
        {"labels side by side, as close as to the fields below them",
         {{50, 700, "Name of the child"}, {142, 700, "Name of the school"}},
         {"label Name of the child", "label Name of the school"}},
        {"dots that lead on from the second line of an entry, in a column of their own",
         {{50, 700, "Enter the smaller of line 2 or the amount that you"},
          {50, 688, "paid"},
          {80, 688, ". . . . . . . . . . . . . . . . . ."},
          {50, 676, "Add lines 1 to 3"},
          {130, 676, ". . . . . . . . ."}},
         {"entry Enter the smaller of line 2 or the amount that you\npaid . . . . . . . . . . . . "
          ". "
          ". . . . .",
          "entry Add lines 1 to 3 . . . . . . . . ."}},
        {"rows that begin with small letters",
         {{50, 700, "cleaning the office"},
          {300, 700, "350.00"},
          {50, 686, "materials"},
          {300, 686, "180.00"}},
         {"cell cleaning the office", "cell 350.00", "cell materials", "cell 180.00"}},
        {"rows right below a text that reaches over all of them",
         {{50, 714, "Ana Petrovic and Jovan Markovic agreed on these works"},
          {50, 700, "Cleaning"},
          {140, 700, "4 hours"},
          {240, 700, "350.00"},
          {50, 686, "Paint"},
          {140, 686, "9 tins"},
          {240, 686, "180.00"}},
         {"label Ana Petrovic and Jovan Markovic agreed on these works", "cell Cleaning",
          "cell 4 hours", "cell 350.00", "cell Paint", "cell 9 tins", "cell 180.00"}},
        {"numbers beside sentences are no rows",
         {{50, 700, "The contract that both of the parties have signed in May and then"},
          {20, 700, "5"},
          {50, 686, sentence},
          {50, 672, sentence},
          {20, 672, "10"},
          {50, 658, sentence},
          {50, 644, sentence},
          {20, 644, "15"}},
         {std::string("run The contract that both of the parties have signed in May and then\n") +
              sentence + "\n" + sentence + "\n" + sentence + "\n" + sentence,
          "mark 5\n10\n15"}},
        {"a single number beside the line that it counts",
         {{50, 700, "The contract that both of the parties have signed in May and then"},
          {50, 686, sentence},
          {20, 686, "2"},
          {50, 672, sentence}},
         {std::string("run The contract that both of the parties have signed in May and then\n") +
              sentence + "\n" + sentence,
          "mark 2"}},
        {"two names by the right margin that are equally long",
         {{50, 700, "The contract that both of the parties have signed in May and then"},
          {50, 686, sentence},
          {400, 650, "Nora Lind, York"},
          {400, 638, "Nora Lind, York"}},
         {std::string("run The contract that both of the parties have signed in May and then\n") +
              sentence,
          "label Nora Lind, York\nNora Lind, York"}},
        {"the heading of a column whose amounts stand at its other edge",
         {{50, 700, "Service"},
          {180, 700, "Unit"},
          {230, 700, "Rate"},
          {50, 686, "Cleaning"},
          {180, 686, "hour"},
          {290, 686, "24.50"},
          {50, 672, "Waste"},
          {180, 672, "bag"},
          {295.56, 672, "4.00"}},
         {"cell Service", "cell Unit", "cell Rate", "cell Cleaning", "cell hour", "cell 24.50",
          "cell Waste", "cell bag", "cell 4.00"}},
        {"signs between the sides of a lawsuit, below the name of the court",
         {{150, 714, "In the district court of Harris"},
          {50, 700, "John Doe"},
          {220, 700, "\\)"},
          {228, 700, "No. 2019-12"},
          {220, 686, "\\)"},
          {50, 672, "Acme, Inc., a company"},
          {220, 672, "\\)"},
          {228, 672, "Jury trial"},
          {220, 658, "\\)"}},
         {"label In the district court of Harris", "label John Doe", "label Acme, Inc., a company",
          "mark )\n)\n)\n)", "label No. 2019-12", "label Jury trial"}},
        {"numbers of lines, with room between the paragraphs",
         {{20, 700, "1"},
          {50, 700, sentence},
          {20, 686, "2"},
          {50, 686, "until it ends."},
          {20, 666, "3"},
          {50, 666, sentence},
          {20, 652, "4"},
          {50, 652, "until it ends."},
          {20, 632, "5"},
          {50, 632, sentence},
          {20, 618, "6"},
          {50, 618, "until it ends."},
          {20, 598, "7"},
          {50, 598, sentence},
          {20, 584, "8"},
          {50, 584, "until it ends."}},
         {std::string("run ") + sentence + "\nuntil it ends.",
          std::string("run ") + sentence + "\nuntil it ends.",
          std::string("run ") + sentence + "\nuntil it ends.",
          std::string("run ") + sentence + "\nuntil it ends.", "mark 1\n2\n3\n4\n5\n6\n7\n8"}},
        {"an address and a page number",
         {{50, 700, "Ana Petrovic"},
          {50, 686, "Main Street 5"},
          {50, 672, "Nis"},
          {290, 30, "Page 1"}},
         {"label Ana Petrovic\nMain Street 5\nNis", "foot Page 1"}},
        {"an address whose street begins with a small letter",
         {{50, 700, "Signora Anna Rossi"},
          {50, 688, "via dei Mille 12"},
          {50, 676, "10123 Torino"}},
         {"label Signora Anna Rossi\nvia dei Mille 12\n10123 Torino"}},
        {"a verse",
         {{50, 700, "The moon looks down on field and hill,"},
          {50, 688, "the miller sleeps, his dog lies still,"},
          {50, 676, "and only where the river bends,"},
          {50, 664, "the mill wheel sings to all its friends."}},
         {"label The moon looks down on field and hill,\nthe miller sleeps, his dog lies still,\n"
          "and only where the river bends,\nthe mill wheel sings to all its friends."}},
        {"entries of an index",
         {{50, 700, "anchor, 4, 17"}, {50, 688, "bilge, 9, 41"}, {50, 676, "buoys, 30"}},
         {"label anchor, 4, 17\nbilge, 9, 41\nbuoys, 30"}},
        {"a short text in a narrow column",
         {{50, 700, "The roof of the hall will be"},
          {50, 688, "mended in May, when the"},
          {50, 676, "school is closed."}},
         {"run The roof of the hall will be\nmended in May, when the\nschool is closed."}},
        {"entries that count on",
         {{50, 700, "Boat 1: Anna, Peter and both of their neighbours"},
          {50, 688, "Boat 2: Maria, John, Claire and the two girls from"},
          {50, 676, "the farm"}},
         {"run Boat 1: Anna, Peter and both of their neighbours",
          "run Boat 2: Maria, John, Claire and the two girls from\nthe farm"}},
        {"dates beside what happens then",
         {{50, 700, "3 May"},
          {100, 700, "Spring cleaning"},
          {50, 688, "12 May"},
          {100, 688, "Match in Hill"},
          {50, 676, "2 June"},
          {100, 676, "Summer feast"}},
         {"cell 3 May", "cell Spring cleaning", "cell 12 May", "cell Match in Hill", "cell 2 June",
          "cell Summer feast"}},
    };
    // Numbers beside running text become one mark block, read after the text, even if they count
    // only some of the lines. They must not hide the paragraphs either: where lines are 14 apart
    // and paragraphs 20, the numbers 1 to 8 stand beside four separate runs.
    for (const auto& test : cases)
        EXPECT_EQ(told(read(test.words)), test.blocks) << test.what;
}

// Where lines are stretched to a common edge, the blanks before and behind them are wider than the
// font's own, like the gaps between columns.
TEST(PageModel, WordsThatLookDifferentBelongToTheirSentence) {
    // With 2 added to them, the blanks are 4.78 wide instead of 2.78. The three amounts above
    // begin at 300, right over the middle of the sentence, so a column could seem to go on down
    // there and cut it.
    const PageTextLayout layout = read(
        {{300, 750, "350.00"}, {300, 736, "180.00"}, {300, 722, "530.00"}},
        "BT /F1 10 Tf 2 Tw 50 700 Td (We hold this offer open for all of the) Tj ( sixty days) "
        "Tj ( that follow from today; then) Tj 0 -14 Td (prices) Tj ( may have changed.) Tj ET");
    // Three amounts and one sentence; a cut in the sentence would show as a fifth block.
    ASSERT_EQ(layout.size(), 4u);
    EXPECT_EQ(text_of(layout[3]),
              "We hold this offer open for all of the sixty days that follow from today; then\n"
              "prices may have changed.");
}

// A program that writes whole rows says nothing about their cells; what begins below each other
// does.
TEST(PageModel, WordsBelowEachOtherBehindWhiteAreColumns) {
    // The moves are chosen so that the second words begin at one place. "Abbott " is 31.69 wide
    // and is followed by 32.07, "Chowdhury " is 53.35 wide and is followed by 10.41; either way
    // the next word stands at 50 + 63.76 = 113.76. The gap of 10.41 alone would say little.
    const PageTextLayout layout =
        read({},
             "BT /F1 10 Tf 50 700 Td [(Abbott )-3207(Leeds)] TJ 0 -14 Td "
             "[(Chowdhury )-1041(Oslo)] TJ 0 -14 Td [(Moreau )-2708(Madrid)] TJ ET");
    EXPECT_EQ(told(layout), (std::vector<std::string>{"cell Abbott", "cell Leeds", "cell Chowdhury",
                                                      "cell Oslo", "cell Moreau", "cell Madrid"}));
}

TEST(PageModel, ANameBelowATitleStaysApartThoughTheTitleIsFull) {
    // A box from 45 to 160. The title at 50 is about 91.7 wide and ends near 141.7, so little room
    // is left behind it, and by its width the line looks as if it was broken there and went on
    // below.
    const std::string cell =
        "45 660 .5 60 re f 160 660 .5 60 re f 45 660 115 .5 re f "
        "45 720 115 .5 re f ";
    const auto below = [&](const std::string& name) {
        return read({}, cell + "BT /F1 10 Tf 50 700 Td (Marshes of the north) Tj 0 -12 Td " + name +
                            " ET")
            .size();
    };
    // The font decides. A second line that is all in /F2 is another text; one that begins in /F2
    // and goes back to the font of the title is part of the same sentence.
    EXPECT_EQ(below("/F2 10 Tf (Samira Haddad) Tj"), 2u);
    EXPECT_EQ(below("/F2 10 Tf (Sea) Tj /F1 10 Tf ( and inland) Tj"), 1u);
}

TEST(PageModel, ShortTextsWithALineBetweenThemAreTwo) {
    // The upper line, at 696, runs between the baselines 700 and 684. It has to part the two
    // words, although they stand as close as lines of one text may.
    const PageTextLayout layout =
        read({{50, 700, "2 GB"}, {50, 684, "no"}}, "45 696 60 .5 re f 45 680 60 .5 re f");
    EXPECT_EQ(layout.size(), 2u);
}

// Few words may have more white between them there than columns have.
TEST(PageModel, ACellThatWrapsStaysOneTextBesideOthersWithTwo) {
    // The lines make columns from 50 to 180, 180 to 380 and 380 to 450, and rows from 715 to 665
    // and 665 to 625.
    std::string lines;
    for (const int y : {715, 665, 625})
        lines += "50 " + std::to_string(y) + " 400 .5 re f ";
    for (const int x : {50, 180, 380, 450})
        lines += std::to_string(x) + " 625 .5 90 re f ";
    const PageTextLayout layout = read({{55, 700, "Support and"},
                                        {55, 687, "maintenance, also at"},
                                        {55, 674, "night"},
                                        {185, 700, "Telephone, weekdays"},
                                        {185, 685, "\\(1 May - 31 May 2024\\)"},
                                        {420, 700, "25.00"},
                                        {55, 650, "Extra address"},
                                        {185, 650, "144.76.122.90"},
                                        {185, 635, "\\(1 May - 31 May 2024\\)"},
                                        {425, 650, "0.84"}},
                                       lines);
    // Its three lines are 13 apart and the two in the next cell 15, so after the first line
    // nothing stands quite level: 687 is beside 685, and 674 beside nothing. The neighbour may not
    // cut this cell into rows.
    EXPECT_EQ(text_of(layout.at(0)), "Support and\nmaintenance, also at\nnight");
}

TEST(PageModel, NarrowColumnsMayBeStretchedFarMoreThanTheyStandApart) {
    std::string drawn;
    double x = 0, y = 0;
    // blank is the white behind each word in points, written in thousandths of size 10: 58.86
    // becomes -5886. No blank is drawn as a letter, so the reader has the gaps alone. The number
    // behind the last word moves nothing that can be seen.
    const auto line = [&](double blank, const std::vector<std::string>& words) {
        drawn += "BT /F1 10 Tf 1 0 0 1 " + std::to_string(x) + " " + std::to_string(y) + " Tm [";
        for (const std::string& word : words)
            drawn += "(" + word + ") " + std::to_string(-100 * blank) + " ";
        drawn += "] TJ ET ";
        y -= 12;
    };
    // Two columns, at 50 and 210. Their full lines are stretched to a width of 145, so the white
    // between the columns is 210 - 195 = 15, while blanks within the lines are up to 29.38 and
    // 58.86 wide. What parts the columns is that their white goes through all the lines.
    for (x = 50; x < 250; x += 160) {
        y = 700;
        line(7.21, {"The", "water", "board", "looks", "at", "all"});
        line(5.40, {"houses", "and", "asks", "whoever", "has"});
        line(6.42, {"a", "well", "of", "his", "own", "to", "write", "to"});
        line(58.86, {"representatives", "with"});
        line(29.38, {"neighbourhood", "experience"});
        line(2.78, {"before", "the", "end", "of", "May."});
    }
    const std::vector<std::string> texts = texts_of(read({}, drawn));
    const std::string text =
        "The water board looks at all\nhouses and asks whoever has\na well of his own to write "
        "to\nrepresentatives with\nneighbourhood experience\nbefore the end of May.";
    EXPECT_EQ(texts, (std::vector<std::string>{text, text}));
}

TEST(PageModel, BlanksBehindAFullStopMayBeStretchedFurther) {
    std::string drawn;
    double y = 700;
    // A word that ends with a full stop is followed by behind_stop, all others by blank.
    const auto line = [&](double blank, double behind_stop, const std::vector<std::string>& words) {
        drawn += "BT /F1 10 Tf 1 0 0 1 50 " + std::to_string(y) + " Tm [";
        for (const std::string& word : words)
            drawn += "(" + word + ") " +
                     std::to_string(-100 * (word.ends_with('.') ? behind_stop : blank)) + " ";
        drawn += "] TJ ET ";
        y -= 12;
    };
    // No word of this line ends with a stop, so its second number goes unused. In the next line
    // the white behind "8th." is 13.94, more than twice the 6.2 between the other words, and would
    // look like a gap between columns if it were judged by them.
    line(3.05, 4.49, {"The", "old", "bridge", "was", "closed", "in", "May"});
    line(6.2, 13.94, {"and", "is", "open", "on", "the", "8th.", "The"});
    line(5.1, 10.65, {"new", "rails", "are", "painted", "green.", "A"});
    line(2.78, 3.68, {"fair", "on", "the", "square", "ends", "it."});
    EXPECT_EQ(texts_of(read({}, drawn)),
              (std::vector<std::string>{
                  "The old bridge was closed in May\nand is open on the 8th. The\nnew rails are "
                  "painted green. A\nfair on the square ends it."}));
}

TEST(PageModel, AClauseGoesOnBelowItsNumber) {
    // TL sets the leading for the ' operator, which moves down by 12 and back to 50 before it
    // draws. So the later lines begin below the number and not below "The". The gap of 11 behind
    // the number is wider than the 4.56 between the words, but it must not make the number a cell
    // of its own.
    const PageTextLayout layout =
        read({}, "BT /F1 10 Tf 12 TL 50 700 Td [(4.1.2.13) -1100 (The) -456 (town) -456 (tells) "
                 "-456 (who) -456 (live) -456 (beside) -456 (the)] TJ "
                 "(bridge of every flood, and opens the old school) ' (for them.) ' ET ");
    EXPECT_EQ(texts_of(layout),
              std::vector<std::string>{"4.1.2.13 The town tells who live beside the\nbridge of "
                                       "every flood, and opens the old school\nfor them."});
}

// The blanks within them are drawn, and none is between them.
TEST(PageModel, CellsMayNearlyTouch) {
    // The amounts end at 151.1 + 38.92 = 190.02 and 165 + 25.02 = 190.02, and the next column
    // begins at 192. That leaves not quite 2 of white, less than a blank of 2.78, so the shared
    // edges of the columns have to tell.
    const PageTextLayout layout = read({{50, 700, "Garden bench"},
                                        {151.1, 700, "1,604.57"},
                                        {192, 700, "by van"},
                                        {50, 685, "Roof felt"},
                                        {165, 685, "12.50"},
                                        {192, 685, "Martha Alder"},
                                        {50, 670, "Spare key"},
                                        {151.1, 670, "1,872.45"},
                                        {192, 670, "side door"}},
                                       "");
    EXPECT_EQ(texts_of(layout),
              (std::vector<std::string>{"Garden bench", "1,604.57", "by van", "Roof felt", "12.50",
                                        "Martha Alder", "Spare key", "1,872.45", "side door"}));
}

TEST(PageModel, TheFirstLineOfAParagraphMayBeStretched) {
    // The first line of the right paragraph is drawn word by word, with about 24.5 of white
    // between the words, and is indented by 10. Its last word ends near 382.3, where the full line
    // below it ends too, which shows that it was stretched and holds no cells.
    const PageTextLayout layout = read({{50, 707, "The new bridge is open for"},
                                        {50, 695, "all cars since last week."},
                                        {215, 700, "From"},
                                        {262.8, 700, "Monday"},
                                        {322.8, 700, "the"},
                                        {361.2, 700, "town"},
                                        {205, 688, "neighbourhood library is open until nine."},
                                        {205, 676, "Pupils pay nothing, and all"},
                                        {205, 664, "others five euros."}},
                                       "");
    ASSERT_EQ(layout.size(), 2u);
    EXPECT_EQ(text_of(layout[1]),
              "From Monday the town\nneighbourhood library is open until nine.\nPupils pay "
              "nothing, and all\n"
              "others five euros.");
}

// Its last line is too short to tell how far its column reaches.
TEST(PageModel, TwoStretchedLinesAreOneText) {
    // Each word is drawn with its own blank, and another 9.22 of white follows. The texts further
    // down really stand in two columns, at 50 and 185, so the wide gaps of this line could be
    // taken for one more row of that table.
    const PageTextLayout layout = read({{50, 700, "The "},
                                        {79.23, 700, "bridge "},
                                        {119.02, 700, "stays "},
                                        {154.36, 700, "closed "},
                                        {195.26, 700, "until "},
                                        {225.6, 700, "the "},
                                        {251.5, 700, "end "},
                                        {280.18, 700, "of "},
                                        {50, 688, "redecorations."},
                                        {50, 664, "Opening"},
                                        {185, 664, "Ticket"},
                                        {50, 652, "at nine"},
                                        {185, 652, "free"},
                                        {50, 640, "all week"},
                                        {185, 640, "for all"}});
    // The blank behind "of" was drawn, and it is kept in front of the line break.
    EXPECT_EQ(text_of(layout.front()), "The bridge stays closed until the end of \nredecorations.");
}

TEST(PageModel, TellsHowFarLinesReach) {
    const PageTextLayout layout =
        read({{50, 700, "Paper"},
              {255.3, 700, "75.00"},
              {50, 686, "Ink"},
              {249.74, 686, "210.00"},
              {50, 672, "Pens"},
              {241.4, 672, "1,300.00"}},
             "230 660 .5 60 re f 230 660 60 .5 re f 290 660 .5 60 re f 230 720 60 .5 re f");
    ASSERT_EQ(layout.size(), 6u);
    // The layout runs row by row, so index 3 is the amount of the second row. All three amounts
    // end at 280.32, for instance 249.74 + 30.58, while their left edges differ; hence the anchor
    // at the right.
    const TextPlace& amount = layout[3].place;
    EXPECT_EQ(text_of(layout[3]), "210.00");
    EXPECT_EQ(amount.anchor, TextAnchor::Right);
    // The room is that of the box, whose sides are at 230 and 290, and not that of the text. The
    // tolerance of 4 allows for some padding at the sides.
    EXPECT_NEAR(amount.lines[0].room_left, 230, 4);
    EXPECT_NEAR(amount.lines[0].room_right, 290, 4);
    // Ink stands outside the box, to its left, so the left side of the box is where its own room
    // ends.
    EXPECT_NEAR(layout[2].place.lines[0].room_right, 230, 4);
    EXPECT_NEAR(amount.lines[0].baseline, 686, 0.01);
}

// The longest text of the next column tells, also where the row itself has a short one there.
TEST(PageModel, ColumnsWithoutLinesEndWhereTheNextOnesBegin) {
    const PageTextLayout layout = read({{50, 700, "Paper"},
                                        {255.3, 700, "75.00"},
                                        {50, 686, "Ink"},
                                        {249.74, 686, "210.00"},
                                        {50, 672, "Pens"},
                                        {241.4, 672, "1,300.00"}});
    ASSERT_EQ(layout.size(), 6u);
    // 241.4 is where 1,300.00 begins, the text of the next column that reaches furthest to the
    // left. The column of names ends 4 before it, at 237.4, also for Paper, whose own neighbour
    // does not begin until 255.3.
    for (const std::size_t name : {0, 2, 4})
        EXPECT_NEAR(layout[name].place.column_right, 241.4 - 4, 0.1) << text_of(layout[name]);
}

TEST(PageModel, AListKeepsItsWidthAboveAnotherTable) {
    // Both tables begin at 50, but the values stand near 450 in the upper one and at 120 in the
    // lower one. If all six rows were taken for one table, the values at 120 would cut off the
    // names above.
    const PageTextLayout layout = read({{50, 700, "Paper"},
                                        {455.3, 700, "75.00"},
                                        {50, 680, "Ink"},
                                        {449.74, 680, "210.00"},
                                        {50, 660, "Pens"},
                                        {455.3, 660, "13.00"},
                                        {50, 640, "Phone:"},
                                        {120, 640, "555 018"},
                                        {50, 626, "Place:"},
                                        {120, 626, "side door"},
                                        {50, 612, "Contact:"},
                                        {120, 612, "K. Harker"}});
    ASSERT_EQ(layout.size(), 12u);
    // Each row has two texts, so even numbers are names: 0, 2 and 4 in the upper table, 6, 8 and
    // 10 in the lower one.
    for (const std::size_t name : {0, 2, 4})
        EXPECT_GT(layout[name].place.column_right, 440) << text_of(layout[name]);
    for (const std::size_t name : {6, 8, 10})
        EXPECT_LT(layout[name].place.column_right, 120) << text_of(layout[name]);
}

// Heads are longer than figures, and some columns have none.
TEST(PageModel, ColumnsWithoutLinesEndWhereTheNextHeadBegins) {
    const PageTextLayout layout = read({{50, 714, "Item"},
                                        {205, 714, "Number of pieces"},
                                        {50, 700, "Paper"},
                                        {255.3, 700, "75.00"},
                                        {330, 700, "new"},
                                        {50, 686, "Ink"},
                                        {255.3, 686, "21.00"},
                                        {330, 686, "used"}});
    ASSERT_EQ(layout.size(), 8u);
    // The row of heads has two texts and the others have three, which puts Paper at 2 and Ink at
    // 5. Their column ends 4 before the head at 205, although the figures below that head begin
    // only at 255.3.
    for (const std::size_t name : {2, 5})
        EXPECT_NEAR(layout[name].place.column_right, 205 - 4, 0.1) << text_of(layout[name]);
}

// What is set to the right or to the middle grows towards the columns beside it, which grow as
// well: each has half of the white.
TEST(PageModel, ColumnsWithoutLinesShareTheWhiteBetweenThem) {
    const PageTextLayout trip = read({{50, 700, "7:40"},
                                      {100, 700, "Flight from Bilbao to Lisbon"},
                                      {511.76, 700, "Code 4"},
                                      {50, 680, "10:30"},
                                      {100, 680, "Hire car"},
                                      {482.85, 680, "Booking 4471"},
                                      {50, 660, "14:00"},
                                      {100, 660, "Flat"},
                                      {506.2, 660, "Code 71"}});
    ASSERT_EQ(trip.size(), 9u);
    // The longest text in the middle column begins at 100 and is about 121.2 wide, so with 4 added
    // this is about 225.2.
    const double end = trip[1].place.lines[0].right + 4;
    for (const std::size_t code : {2, 5, 8}) {
        const TextPlace& place = trip[code].place;
        // 482.85 is the left edge of "Booking 4471", the longest text in the last column, whose
        // lines all end near 544. Half of the white up to it gives about (225.2 + 482.85) / 2 =
        // 354, the same for short codes as for the long one.
        EXPECT_NEAR(place.column_left, (end + 482.85) / 2, 0.1) << text_of(trip[code]);
        EXPECT_NEAR(place.column_right, place.lines[0].right, 0.1) << text_of(trip[code]);
    }
    // An m is 8.33 wide, so each entry is centred on its column: 183.34 + 33.32 / 2 = 200 for the
    // middle one, and 300 for the last.
    const PageTextLayout sizes = read({{50, 700, "Shirt"},
                                       {183.34, 700, "mmmm"},
                                       {291.67, 700, "mm"},
                                       {50, 680, "Hat"},
                                       {195.83, 680, "m"},
                                       {283.34, 680, "mmmm"},
                                       {50, 660, "Coat"},
                                       {191.67, 660, "mm"},
                                       {295.83, 660, "m"}});
    ASSERT_EQ(sizes.size(), 9u);
    for (const std::size_t size : {1, 4, 7}) {
        EXPECT_EQ(sizes[size].place.anchor, TextAnchor::Centre) << text_of(sizes[size]);
        // The middle column reaches to 216.66 and the last one begins at 283.34. With 4 kept free
        // in front of the latter, the half lies at (216.66 + 283.34 - 4) / 2 = 248.
        EXPECT_NEAR(sizes[size].place.column_right, 248, 0.1) << text_of(sizes[size]);
    }
}

// Many tables have no upright lines.
TEST(PageModel, TheLastColumnEndsWithTheLinesOfItsTable) {
    const PageTextLayout layout = read({{50, 700, "1"},
                                        {100, 700, "Three roses"},
                                        {50, 680, "2"},
                                        {100, 680, "Sweet peas"},
                                        {50, 660, "3"},
                                        {100, 660, "Dahlias"}},
                                       "50 712 200 .5 re 50 652 200 .5 re f");
    ASSERT_EQ(layout.size(), 6u);
    // Nothing stands to the right of the flowers to end their column. The two level lines begin at
    // 50 and are 200 long, so their end at 250 does it.
    for (const std::size_t flower : {1, 3, 5})
        EXPECT_NEAR(layout[flower].place.column_right, 250, 0.1) << text_of(layout[flower]);
}

// Some programs sign their pages there, in letters that nobody can read.
TEST(PageModel, WhatIsTooSmallToReadMakesNoMargin) {
    const std::vector<Word> words{{50, 700, sentence}, {50, 600, "Paper"}};
    // At size 1 it begins at x = 3, far to the left of the text at 50, and would shift the left
    // margin if it counted.
    const std::string signature = "BT /F1 1 Tf 3 2 Td (Made by a program) Tj ET";
    // Both pages are read in full and have to agree exactly. Paper is at index 1 in both, so the
    // signature may not be placed before it either.
    EXPECT_EQ(read(words, signature).at(1).place.lines[0].room_right,
              read(words).at(1).place.lines[0].room_right);
}

TEST(PageModel, TheLastTextOfAColumnKeepsToItBesideNothing) {
    std::vector<Word> words{{50, 600, "a warm coat"}};
    for (const double y : {700.0, 688.0, 676.0}) {
        words.push_back({20, y, sentence});
        // The right column is set 5 lower, so none of its lines is level with one on the left. The
        // text under test is first in the list and far below both columns, with nothing to its
        // right.
        words.push_back({320, y - 5, sentence});
    }
    const PageTextLayout layout = read(words);
    // Looked up by its text, so the test does not depend on where the order of reading puts it.
    const auto last = std::ranges::find(layout, "a warm coat", text_of);
    ASSERT_NE(last, layout.end());
    EXPECT_LT(last->place.lines[0].room_right, 320);
}

// Two figures as wide as each other say nothing: the lines around them do.
// Two lines say nothing by their ends: the blanks of the full one tell.
// Whatever draws the box. Words keep as far from its right side as from its left one.
TEST(PageModel, BoxesHoldTheirWords) {
    // The outline goes from 40 to 200 across and from 600 to 700 upwards, with corners curved over
    // 10. h closes it; each case adds the operator that draws or fills it.
    const std::string round =
        "50 600 m 190 600 l 195 600 200 605 200 610 c 200 690 l 200 695 195 700 190 700 c 50 700 l "
        "45 700 40 695 40 690 c 40 610 l 40 605 45 600 50 600 c h ";
    const struct {
        const char* what;
        std::string drawn;
        float right;
    } cases[] = {
        {"corners", "40 600 160 100 re S", 190},
        {"round corners", round + "S", 190},
        {"an area within another", "41 601 158 98 re 40 600 160 100 re f*", 190},
        {"a round area behind the words", ".9 g " + round + "f 0 g", 190},
    };
    for (const auto& [what, drawn, right] : cases) {
        // The words begin at 50, 10 inside the left side at 40, and the same distance from the
        // right side at 200 gives 190. The text at 300 lies outside the box and must not widen
        // this.
        const PageTextLayout page =
            read({{50, 660, "Bakery"}, {50, 646, "4 Canal Street"}, {300, 500, "Other"}}, drawn);
        const LinePlace& line = page.at(0).place.lines.at(0);
        // The tolerance covers the different ways of drawing: f* over two rectangles, for
        // instance, leaves a ring that is 1 wide, so its inner edge lies at 199 and not at 200.
        EXPECT_NEAR(line.room_right, right, 1.5) << what;
        EXPECT_TRUE(line.may_break) << what;
    }
}

TEST(PageModel, GroundsThatDifferEndCells) {
    // A second area begins at 200, where the first one ends. In a lighter grey it is another cell,
    // and the limit is 200 - 10 = 190. Without a colour of its own it is painted in the same .4,
    // the two look like one area up to 360, and the limit moves to 360 - 10 = 350.
    for (const auto& [next, right] : {std::pair(".8 g 200 600 160 100 re f 0 g", 190),
                                      std::pair("200 600 160 100 re f 0 g", 350)}) {
        const PageTextLayout page = read({{50, 660, "Bakery"}, {50, 646, "4 Canal Street"}},
                                         std::string(".4 g 40 600 160 100 re f ") + next);
        EXPECT_NEAR(page.at(0).place.lines.at(0).room_right, right, 1.5) << next;
    }
}

// One of its two full lines needs no wider blanks.
TEST(PageModel, AParagraphIsJustifiedAsTheOtherColumnsAre) {
    constexpr const char* lines[] = {"After three weeks of work the pool is open",
                                     "again. The tiles are new and light, so we", "ask for care."};
    // Reads the line alone on a page to learn how wide it is with its natural blanks.
    const auto width = [](const char* line) {
        return edges_of(read({{0, 700, line}}).at(0).place.lines).right;
    };
    const double full = width(lines[0]);
    // Tw sets the extra width of the blanks for each line and Tm its place, so lines can be
    // stretched by themselves. The last line is never stretched.
    const auto paragraph = [&](double x, double first_blank, double blank) {
        std::string content;
        const double blanks[] = {first_blank, blank, 0};
        for (int i = 0; i < 3; ++i) {
            content += std::to_string(blanks[i]) + " Tw 1 0 0 1 " + std::to_string(x) + " " +
                       std::to_string(700 - 12 * i) + " Tm (" + lines[i] + ") Tj ";
        }
        return content;
    };
    // The second line has eight blanks. Sharing out among them what it lacks makes it end with the
    // first line, whose blanks stay as they are.
    const double blank = (full - width(lines[1])) / 8;
    const std::string own = "BT /F1 10 Tf " + paragraph(50, 0, blank);
    // The first two lines have eight blanks each, so 1 more for each blank widens both by 8 and
    // they still end together. The paragraph under test is the same on both pages; what differs is
    // whether the column beside it is stretched.
    const std::string justified = paragraph(320, 1, blank + 1), ragged = paragraph(320, 0, 0);
    EXPECT_TRUE(read({}, own + justified + "ET").at(0).place.is_justified);
    EXPECT_FALSE(read({}, own + ragged + "ET").at(0).place.is_justified);
}

TEST(PageModel, StretchedBlanksMakeAJustifiedText) {
    for (const bool is_stretched : {true, false}) {
        // The last line goes back to natural blanks in either case. So the one full line, with
        // blanks of 4.78 against 2.78 below it, has to be enough to tell.
        const std::string full = is_stretched ? "2 Tw" : "0 Tw";
        const PageTextLayout layout =
            read({}, "BT /F1 10 Tf " + full +
                         " 50 700 Td (Goods that are not sold by the evening are given to the) Tj "
                         "0 Tw 0 -12 Td (kitchen of the school, which fetches them.) Tj ET");
        ASSERT_EQ(layout.size(), 1u);
        EXPECT_EQ(layout[0].place.is_justified, is_stretched);
    }
}

TEST(PageModel, CellsTellWhereTheirTextStands) {
    // A figure at 282 ends at 287.56, close to the upright at 290, while Paper begins 2 behind the
    // one at 50. With a single text in its column, the anchor has to come from the sides of the
    // cell.
    const PageTextLayout layout = read({{282, 700, "4"}, {282, 680, "7"}, {52, 700, "Paper"}},
                                       "50 670 .5 50 re f 230 670 .5 50 re f 290 670 .5 50 re f "
                                       "50 670 240 .5 re f 50 695 240 .5 re f 50 720 240 .5 re f");
    for (const TextBlock& block : layout) {
        // Tells the cells by their length, since the order of the blocks is not what is tested
        // here.
        const bool is_figure = text_of(block).size() == 1;
        EXPECT_EQ(block.place.anchor, is_figure ? TextAnchor::Right : TextAnchor::Left)
            << text_of(block);
    }
}

TEST(PageModel, ItemsGoOnBelowTheirText) {
    for (const char* text : {"2. Lunch", "\\267 Lunch"}) {
        const PageTextLayout layout = read({{50, 700, text}});
        ASSERT_EQ(layout.size(), 1u);
        // text_left is where Lunch begins and not where the line does, so that further lines can
        // be set below the word. "2. " is 5.56 + 2.78 + 2.78 = 11.12 wide, which puts it at about
        // 61; 54 is a bound that narrower marks pass as well.
        EXPECT_GT(layout[0].place.text_left, 54) << text;
    }
}

// Small letters begin no sentence, but the names beside them say that each stands alone.
TEST(PageModel, ListsHaveRowsWithoutLinesAndFigures) {
    // The languages are all written before what is said of them, so the order of writing gives no
    // rows. That each pair stands on one height does.
    const PageTextLayout layout = read({{50, 700, "Italian"},
                                        {50, 682, "English"},
                                        {50, 664, "German"},
                                        {50, 646, "Latin"},
                                        {150, 700, "mother tongue"},
                                        {150, 682, "fluent (C1)"},
                                        {150, 664, "good (B2)"},
                                        {150, 646, "reading"}});
    for (const TextBlock& block : layout)
        EXPECT_TRUE(std::ranges::none_of(block.place.lines, &LinePlace::flows_on));
}

// The few lines of a short letter tell no column; the margins do.
TEST(PageModel, SentencesGoOnWithANumber) {
    const PageTextLayout layout = read(
        {{100, 700,
          "From the first of May on the tenant of this flat in Main Street pays the owner of it"},
         {100, 686, "420.000,00 dinars a month."},
         {100, 640, "Jean Dupont et fils"},
         {100, 626, "15 rue Victor Hugo"}});
    ASSERT_EQ(layout.size(), 2u);
    // The second line begins with a number, which could be an amount or the mark of an item. It
    // goes on from the first because that one fills the width between the margins. "15 rue Victor
    // Hugo" begins with a number too, but the name above it is short and was ended there.
    EXPECT_TRUE(layout[0].place.lines[0].flows_on);
    EXPECT_FALSE(layout[1].place.lines[0].flows_on);
}

TEST(PageModel, LinesThatLeaveRoomWereEndedByTheirWriter) {
    // Lines that belong to one block and lines that flow on are two different results. The centred
    // and the right-set addresses are one block each, yet none of their lines may be joined to the
    // next when the text is set anew.
    const struct {
        const char* what;
        // The coordinates are worked out from the widths: "Ann Stone" is 46.7 wide, so at 276.65
        // its middle is at 300, and the second case ends each line at 550, as in 483.85 + 66.15.
        std::vector<Word> words;
        std::size_t blocks;
    } cases[] = {
        {"centred addresses",
         {{276.65, 700, "Ann Stone"},
          {243.24, 688, "ann.stone@example.com"},
          {258.05, 676, "www.example.com"}},
         1},
        {"lines set to the right",
         {{483.85, 700, "to the owner of"},
          {489.96, 688, "the old house"},
          {433.28, 676, "at the bridge over the river"}},
         1},
        {"a short address with white beside it",
         {{350, 700, "Zaklad Komunikacji"},
          {350, 688, "ul. Dworcowa 2"},
          {350, 676, "tel. 32 555 01 17"},
          {50, 640,
           "The harbour is closed on the first Monday of the month, when divers look at it."}},
         2},
        {"counted questions",
         {{50, 700, "6 Enter the tax of the year."}, {50, 688, "7 Add up both of the lines."}},
         2},
        {"numbers in front of the text",
         {{50, 700, "Enter the tax of the year."},
          {50, 688, "See page 3."},
          {10, 676, "7"},
          {50, 676, "Add up both of the lines."}},
         3},
    };
    // The flag is checked on each line, also in the cases with several blocks, where a wrong join
    // could otherwise go unseen.
    for (const auto& test : cases) {
        const PageTextLayout layout = read(test.words);
        EXPECT_EQ(layout.size(), test.blocks) << test.what;
        for (const TextBlock& block : layout)
            EXPECT_TRUE(std::ranges::none_of(block.place.lines, &LinePlace::flows_on)) << test.what;
    }
}

// Many programs leave the blank behind a line that they broke, and none where its writer ended it.
TEST(PageModel, BlanksTellWhichLinesWereBroken) {
    // This sentence is the same in both rounds and shows the habit of the program: the line that
    // it broke ends with a blank. Only against such a line does a missing blank behind Oak mean
    // something.
    const std::vector<Word> sentence_with_blank{
        {50, 700, "All of this was written as one long text, and so "},
        {50, 688, "it goes on in the next line."}};
    for (const bool has_blank : {true, false}) {
        std::vector<Word> words = sentence_with_blank;
        words.push_back({50, 600, has_blank ? "Oak " : "Oak"});
        words.push_back({50, 588, "Boards"});
        const PageTextLayout layout = read(words);
        // Searched by its beginning, since the text may end with a blank, a line break or the
        // second word.
        const auto text = std::ranges::find_if(
            layout, [](const TextBlock& block) { return text_of(block).starts_with("Oak"); });
        ASSERT_NE(text, layout.end());
        EXPECT_EQ(text->place.lines.front().flows_on, has_blank);
    }
}

TEST(PageModel, DaysOfMonthsNumberNoItems) {
    // How far the text begins behind its first line's left edge: 0 where no mark was found in
    // front of it.
    const auto indent = [](const char* text) {
        const TextPlace place = read({{50, 700, text}}).at(0).place;
        return place.text_left - place.lines[0].left;
    };
    // Both texts begin with "17.", but a month behind it makes it a date. In front of "Sommerfest"
    // it is the mark of an item, 11.12 + 2.78 + 2.78 = 16.68 wide with its blank, well over the
    // bound of 5.
    EXPECT_EQ(indent("17. Juni: Sommerfest"), 0);
    EXPECT_GT(indent("17. Sommerfest"), 5);
}

// TeX takes them from such a font where it has no better one.
TEST(PageModel, DotsOfFontsWithoutNamesAreBullets) {
    // \210 is octal for 136, the one character of the Type 3 font. Its name, a136, says nothing of
    // what it shows, and no table maps it to a letter; there is only the small filled square that
    // its procedure draws.
    const Bytes file = build_pdf(
        {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 600 800]/Contents 4 0 R/Resources<</Font<<"
         "/F1<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>/F2 5 0 R>>>>>>",
         stream_object("BT /F2 10 Tf 50 700 Td (\\210) Tj /F1 10 Tf 11 0 Td (Oak boards) Tj "
                       "/F2 10 Tf -11 -12 Td (\\210) Tj /F1 10 Tf 11 0 Td (Brass hinges) Tj ET"),
         "<</Type/Font/Subtype/Type3/FontBBox[0 0 500 500]/FontMatrix[.001 0 0 .001 0 0]"
         "/FirstChar 136/LastChar 136/Widths[500]/Encoding<</Differences[136/a136]>>"
         "/CharProcs<</a136 6 0 R>>/Resources<<>>>>",
         stream_object("500 0 56 56 444 444 d1 56 56 388 388 re f")});
    // The document is loaded here without an engine, so PDFium has to be bound before it is used.
    ASSERT_TRUE(bind_pdfium());
    EXPECT_EQ(texts_of(inspect_page_text(PdfiumDocument::load(share(file)), 0)),
              (std::vector<std::string>{"\u2022 Oak boards", "\u2022 Brass hinges"}));
}

// Programs that mark what a page says put a text into one piece, with all its lines.
TEST(PageModel, MarkedContentTellsWhichLinesAreOneText) {
    int marked = 0;
    const auto line = [](int y, const std::string& text) {
        return "BT /F1 10 Tf 50 " + std::to_string(y) + " Td (" + text + ") Tj ET ";
    };
    // Wraps a drawing into a marked piece. The counter goes on from call to call, so each piece on
    // the page gets a number of its own.
    const auto piece = [&](const std::string& drawn) {
        return "/P <</MCID " + std::to_string(marked++) + ">> BDC " + drawn + "EMC ";
    };
    const std::string other = piece(line(700, "All of this was written as one long text, and so") +
                                    line(688, "it goes on in the next line."));
    // Puts the pieces below a paragraph whose two lines share one mark, so the page shows how it
    // uses them. The result is also false where no block begins with the word, so the true case
    // below is what proves that it is found.
    const auto goes_on = [&](const std::string& drawn) {
        const PageTextLayout layout = read({}, other + drawn);
        const auto text = std::ranges::find_if(
            layout, [](const TextBlock& block) { return text_of(block).starts_with("Dworcowa"); });
        return text != layout.end() && text->place.lines.front().flows_on;
    };
    const std::string first = line(600, "Dworcowa 2, room"), next = line(588, "telephone 32 555");
    // The same two lines at the same places; whether one mark or two hold them is all that
    // changes. By their words, "telephone" could go on from the line above or begin a line of its
    // own.
    EXPECT_TRUE(goes_on(piece(first + next)));
    EXPECT_FALSE(goes_on(piece(first) + piece(next)));
}

// The margins of the page differ. Ragged lines end before the edge that they are set to.
TEST(PageModel, HeadingsStandInTheMiddleOfTheirColumn) {
    const std::vector<Word> sentence_in_margins{
        {140, 680,
         "From the first of May on the tenant of this flat in Main Street pays the owner of it"},
        {140, 666, "420.000,00 dinars a month."}};
    // The edges of the lines are measured by reading them once without the heading, so the middles
    // below do not depend on widths written down by hand.
    const Edges text = edges_of(read(sentence_in_margins).at(0).place.lines);
    const Edges heading = edges_of(read({{50, 700, "Rent"}}).at(0).place.lines);
    const struct {
        const char* what;
        std::string drawn;
        std::vector<Word> words;
        // 4 to the right of the middle still counts as centred, since a ragged line ends before
        // the edge that it was set to. 40 to the left of it does not. The box goes from 40 to 200,
        // which puts its middle at 120.
        double middle;
        TextAnchor anchor;
    } cases[] = {
        {"above a sentence", "", sentence_in_margins, (text.left + text.right) / 2 + 4,
         TextAnchor::Centre},
        {"further to the left", "", sentence_in_margins, (text.left + text.right) / 2 - 40,
         TextAnchor::Left},
        {"in a box",
         "40 600 160 120 re S",
         {{50, 660, "Bakery"}, {50, 646, "4 Canal Street"}},
         120,
         TextAnchor::Centre},
    };
    for (const auto& [what, drawn, words, middle, anchor] : cases) {
        std::vector<Word> all = words;
        // Moves the heading to the left by half its measured width, so that its middle falls on
        // the one that the case asks for.
        all.push_back({middle - (heading.right - heading.left) / 2, 705, "Rent"});
        const PageTextLayout layout = read(all, drawn);
        const auto block = std::ranges::find(layout, "Rent", text_of);
        ASSERT_NE(block, layout.end()) << what;
        EXPECT_EQ(block->place.anchor, anchor) << what;
    }
}

// As in timetables: texts in the middle of cells, some of them beside two rows.
TEST(PageModel, ACellBesideTwoRowsHoldsOneText) {
    // Reads the text at 0 to learn its edges, then shifts it so that its middle is at 200, the
    // middle of the cells from 150 to 250. A text from 0 to 40 would begin at 180.
    const auto in_middle = [](const char* text, double y) {
        const Edges edges = edges_of(read({{0, 700, text}}).at(0).place.lines);
        return Word{200 - (edges.left + edges.right) / 2, y, text};
    };
    // The cell from 680 to 720 lies beside two rows of times. Its third line, 14, is level with
    // 8.55 on 687 and looks like a figure of that row, but it has to stay with the two lines above
    // it.
    const PageTextLayout layout =
        read({{60, 707, "8.00"},
              {60, 687, "8.55"},
              {60, 667, "9.50"},
              in_middle("workshops", 707),
              in_middle("in the hall", 697),
              in_middle("14", 687),
              in_middle("visit the", 672),
              in_middle("museum", 662)},
             "50 660 100 20 re S 50 680 100 20 re S 50 700 100 20 re S 150 680 100 40 re S "
             "150 660 100 20 re S 50 720 200 20 re S 50 640 200 20 re S");
    for (const char* text : {"workshops\nin the hall\n14", "visit the\nmuseum"}) {
        const auto cell = std::ranges::find(layout, text, text_of);
        ASSERT_NE(cell, layout.end()) << text;
        EXPECT_EQ(cell->place.anchor, TextAnchor::Centre) << text;
    }
}

TEST(PageModel, TheClosingOfALetterIsNoPartOfAFullLineAboveIt) {
    // The third line is as long as a full one, which by itself says that the text goes on below.
    // Against that stand its full stop and the step of 17 to the closing, where lines of one
    // paragraph are 13 apart.
    const PageTextLayout layout =
        read({{50, 700, "The work is done, and we thank you for the time that you gave us in"},
              {50, 687, "your house this spring."},
              {50, 670, "Please pay the rest of the amount by the twentieth of May, or before it."},
              {50, 653, "Yours sincerely,"}});
    ASSERT_EQ(layout.size(), 3u);
    EXPECT_EQ(text_of(layout.back()), "Yours sincerely,");
}

// Their lines stand at other heights, so that none has others beside it.
TEST(PageModel, ColumnsStayApart) {
    const std::string text = std::string(sentence) + "\n" + sentence;
    // Abstract is no wider than a word and stands over the left column. It is read before that
    // column, and the right one comes last, although its first line at 702 is the highest on the
    // page.
    EXPECT_EQ(told(read({{120, 700, "Abstract"},
                         {20, 684, sentence},
                         {20, 672, sentence},
                         {20, 660, "until it ends."},
                         {320, 702, sentence},
                         {320, 690, sentence},
                         {320, 678, sentence},
                         {320, 666, "until it ends."}})),
              (std::vector<std::string>{"label Abstract", "run " + text + "\nuntil it ends.",
                                        "run " + text + "\n" + sentence + "\nuntil it ends."}));
}

TEST(PageModel, PagesAreReadByColumnsAndTablesByRows) {
    // Two full lines and a short last one, as most of the cases below expect them; the missing
    // kind or the missing line would show in the comparison.
    const std::string text = std::string("run ") + sentence + "\n" + sentence + "\nuntil it ends.";
    // Standing level is not enough to be read across. The two tables side by side have their rows
    // on the same three heights, and yet all of the left one comes before the right one, while
    // within each table a name is followed by its amount.
    const struct {
        const char* what;
        // In the case of the short words, the right side stands 6 lower than the left one: 694
        // beside 700, 664 beside 670. That is near enough to pair them up, but each side is read
        // to its end.
        std::vector<Word> words;
        // Two cases share an edge on purpose. In the footer, 7.00 ends at 205.56 + 19.46 = 225.02,
        // just as the amounts of the table do, but it is 646 below them and no cell. In the last
        // case both short lines end at 150, so the longer one belongs to the left column although
        // it begins further out.
        std::vector<std::string> read;
    } cases[] = {
        {"a title above the middle one of three columns",
         {{215, 740, "The Alder Post"},
          {40, 700, "Bridge"},
          {40, 686, "Library"},
          {40, 676, "Hours"},
          {220, 700, "Football"},
          {220, 683, "Market"},
          {400, 700, "Doctor"},
          {400, 691, "Thanks"}},
         {"head The Alder Post", "label Bridge", "label Library\nHours", "label Football",
          "label Market", "label Doctor\nThanks"}},
        {"numbers far in front of their paragraphs",
         {{40, 700, "1."},
          {90, 700, sentence},
          {90, 688, sentence},
          {90, 676, "until it ends."},
          {40, 650, "2."},
          {90, 650, sentence},
          {90, 638, sentence},
          {90, 626, "until it ends."}},
         {"cell 1.", text, "cell 2.", text}},
        {"short words at the side of a page",
         {{40, 700, "Contact"},
          {40, 670, "Skills"},
          {40, 640, "Payroll"},
          {200, 694, "Work"},
          {200, 664, "Education"},
          {200, 634, "Hobbies"}},
         {"label Contact", "label Skills", "label Payroll", "label Work", "label Education",
          "label Hobbies"}},
        {"two addresses that were written one after the other, and a date below the second",
         {{40, 712, "Rose Bakery"},
          {40, 692, "Mill Lane"},
          {40, 672, "Totnes"},
          {330, 712, "Weir School"},
          {330, 692, "Weir Road"},
          {330, 672, "Bath"},
          {330, 640, "Bath, in March"},
          {40, 610, "Your bread"}},
         {"label Rose Bakery", "label Mill Lane", "label Totnes", "label Weir School",
          "label Weir Road", "label Bath", "label Bath, in March", "label Your bread"}},
        {"tables side by side",
         {{40, 712, "Tea"},
          {130, 712, "2.10"},
          {40, 692, "Coffee"},
          {130, 692, "2.90"},
          {40, 672, "Cocoa"},
          {130, 672, "3.10"},
          {330, 712, "Soup"},
          {430, 712, "4.10"},
          {330, 692, "Bread"},
          {430, 692, "1.90"},
          {330, 672, "Cheese"},
          {430, 672, "5.10"}},
         {"cell Tea", "cell 2.10", "cell Coffee", "cell 2.90", "cell Cocoa", "cell 3.10",
          "cell Soup", "cell 4.10", "cell Bread", "cell 1.90", "cell Cheese", "cell 5.10"}},
        {"columns whose first headings stand on one line",
         {{40, 712, "Walls"},
          {40, 686, sentence},
          {40, 674, "until it ends."},
          {40, 656, "Ties"},
          {40, 632, sentence},
          {40, 620, sentence},
          {40, 608, "until it ends."},
          {330, 712, "Slope"},
          {330, 686, sentence},
          {330, 674, "until it ends."},
          {330, 656, "Care"},
          {330, 632, sentence},
          {330, 620, "until it ends."},
          {330, 592, "Tools"}},
         {"run Walls", std::string("run ") + sentence + "\nuntil it ends.", "run Ties", text,
          "run Slope", std::string("run ") + sentence + "\nuntil it ends.", "run Care",
          std::string("run ") + sentence + "\nuntil it ends.", "run Tools"}},
        {"a footer in three parts, far below a table",
         {{50, 700, "Iron"},
          {200, 700, "11.00"},
          {300, 700, "21.00"},
          {50, 686, "Zinc"},
          {200, 686, "12.00"},
          {300, 686, "22.00"},
          {50, 40, "Draft"},
          {205.56, 40, "7.00"},
          {400, 40, "Copy"}},
         {"cell Iron", "cell 11.00", "cell 21.00", "cell Zinc", "cell 12.00", "cell 22.00",
          "foot Draft", "foot 7.00", "foot Copy"}},
        {"a table beside running text",
         {{40, 700, sentence},
          {40, 688, sentence},
          {40, 676, "until it ends."},
          {330, 698, "Size"},
          {430, 698, "Price"},
          {330, 684, "Small"},
          {430, 684, "12.00"},
          {330, 670, "Large"},
          {430, 670, "19.00"}},
         {text, "cell Size", "cell Price", "cell Small", "cell 12.00", "cell Large", "cell 19.00"}},
        {"short lines that begin further out than the two texts above them",
         {{45, 700, sentence},
          {45, 688, sentence},
          {45, 676, "until it ends."},
          {330, 700, sentence},
          {330, 688, sentence},
          {330, 676, "until it ends."},
          {40, 650, "Care"},
          {40, 626, "Wipe it dry."}},
         {text, text, "label Care", "label Wipe it dry."}},
        {"a longer line below others that are set to the right",
         {{89.96, 700, "the old house"},
          {33.28, 660, "at the bridge over the river"},
          {330, 706, sentence},
          {330, 694, sentence},
          {330, 682, "until it ends."}},
         {"label the old house", "label at the bridge over the river", text}},
    };
    for (const auto& [what, words, expected] : cases)
        EXPECT_EQ(told(read(words)), expected) << what;
}

TEST(PageModel, WhatHasAFrameIsReadTogether) {
    // The lines of both boxes are on the same heights, 700, 682 and 664, so by place alone they
    // would be read across: Basic, Plus, 19.00. The frames from 40 to 190 and from 220 to 370 keep
    // each offer together.
    const PageTextLayout layout = read({{50, 700, "Basic"},
                                        {50, 682, "19.00"},
                                        {50, 664, "Two visits a week"},
                                        {230, 700, "Plus"},
                                        {230, 682, "34.00"},
                                        {230, 664, "Any day"}},
                                       "40 650 150 70 re S 220 650 150 70 re S ");
    const std::vector<std::string> texts = texts_of(layout);
    EXPECT_EQ(texts, (std::vector<std::string>{"Basic", "19.00", "Two visits a week", "Plus",
                                               "34.00", "Any day"}));
}

TEST(PageModel, BoxesThatStandLevelAreReadRowByRow) {
    std::vector<std::string> texts;
    std::vector<std::uint32_t> rows;
    // Four boxes, two above two. Each box is read to its end before the one to its right, and both
    // upper ones before the lower ones.
    for (const TextBlock& block : read({{50, 700, "Bowl"},
                                        {50, 682, "Walnut, oiled"},
                                        {50, 670, "by hand"},
                                        {150, 655, "34.00"},
                                        {230, 700, "Apron"},
                                        {230, 682, "Linen"},
                                        {330, 667, "27.50"},
                                        {50, 600, "Jug"},
                                        {50, 582, "Clay"},
                                        {150, 567, "41.00"},
                                        {230, 600, "Blanket"},
                                        {230, 582, "Wool, woven"},
                                        {230, 570, "in Shetland"},
                                        {330, 555, "96.00"}},
                                       "40 650 150 70 re 220 650 150 70 re S "
                                       "40 550 150 70 re 220 550 150 70 re S ")) {
        texts.push_back(text_of(block).substr(0, 4));
        // The first number of part is that of the outermost division of the page. It has to be the
        // same for the two boxes that stand level.
        rows.push_back(block.place.part.at(0));
    }
    // Fourteen words give twelve blocks: "by hand" and "in Shetland" are second lines of the texts
    // above them. Four letters are enough to tell the blocks apart.
    EXPECT_EQ(texts, (std::vector<std::string>{"Bowl", "Waln", "34.0", "Apro", "Line", "27.5",
                                               "Jug", "Clay", "41.0", "Blan", "Wool", "96.0"}));
    EXPECT_EQ(rows, (std::vector<std::uint32_t>{0, 0, 0, 0, 0, 0, 1, 1, 1, 1, 1, 1}));
}

// Its last row has nothing beside it.
TEST(PageModel, ATableStaysInItsColumn) {
    std::vector<std::string> texts;
    // The amounts at 330 stand behind the end of the left sentence, near 319, and not far from the
    // right column at 400. Read as a column of their own or with the right one, they would lose
    // their names. The last row, at 612, lies below all lines on the right.
    for (const TextBlock& block : read({{50, 700, sentence},
                                        {50, 688, "until it ends."},
                                        {50, 660, "Water"},
                                        {330, 660, "4,310"},
                                        {50, 640, "Power"},
                                        {330, 640, "2,905"},
                                        {50, 612, "Garden"},
                                        {330, 612, "1,200"},
                                        {400, 700, sentence},
                                        {400, 688, "until it ends."},
                                        {400, 665, "Party"},
                                        {400, 645, sentence},
                                        {400, 633, "until it ends."}}))
        texts.push_back(text_of(block).substr(0, 5));
    EXPECT_EQ(texts, (std::vector<std::string>{"these", "Water", "4,310", "Power", "2,905", "Garde",
                                               "1,200", "these", "Party", "these"}));
}

// Some of its lines stand beside others by chance.
TEST(PageModel, WhatHasAGroundOfItsOwnIsReadTogether) {
    std::vector<std::string> texts;
    // Three heights are shared by both sides: 625, 600 and 575, where English, Polish and Some
    // Welsh stand beside lines of the other text. The grey area from 40 to 170 holds the left side
    // together against that.
    for (const TextBlock& block : read({{50, 700, "Contact"},
                                        {50, 675, "Mill Lane 5"},
                                        {50, 650, "Languages"},
                                        {50, 625, "English"},
                                        {50, 600, "Polish"},
                                        {50, 575, "Some Welsh"},
                                        {200, 693, "Ann Dale"},
                                        {200, 662, "Work"},
                                        {200, 637, sentence},
                                        {200, 625, "until it ends."},
                                        {200, 600, "School"},
                                        {200, 575, sentence},
                                        {200, 563, "until it ends."}},
                                       ".9 g 40 540 130 180 re f 0 g "))
        texts.push_back(text_of(block).substr(0, 5));
    EXPECT_EQ(texts, (std::vector<std::string>{"Conta", "Mill ", "Langu", "Engli", "Polis", "Some ",
                                               "Ann D", "Work", "these", "Schoo", "these"}));
}

// However near they are: what is white through many lines parts them.
TEST(PageModel, NarrowColumnsStayApart) {
    std::vector<Word> words;
    for (int line = 0; line < 6; ++line) {
        // The left line is about 92.8 wide and ends near 142.8, so only 8 of white is left before
        // 150.8, less than three blanks. In a single line that could be a stretched blank; six
        // lines with the same white make a gutter.
        words.push_back({50, 700.0 - 12 * line, "these words fill a line"});
        words.push_back({150.8, 700.0 - 12 * line, "and others stand by it"});
    }
    EXPECT_EQ(read(words).size(), 2u);
}

// Only the first lines stand on one height.
TEST(PageModel, ColumnsStayApartWhoseLinesStandAtDifferentHeights) {
    // Both first lines are on 700, so they could pass for one row. Below them the right column
    // goes on at 681 and is 7 lower than the left one from there on.
    std::vector<Word> words{{50, 700, "these words fill a line"}, {162, 700, "and end."}};
    for (int line = 1; line < 7; ++line) {
        words.push_back({50, 700.0 - 12 * line, "these words fill a line"});
        words.push_back({162, 693.0 - 12 * line, "and others stand by it"});
    }
    const std::vector<std::string> blocks = told(read(words));
    ASSERT_EQ(blocks.size(), 3u);
    // "and end." is 19 above the next line of its column, where lines are 12 apart, so it is a
    // block of its own. It may join neither that text nor the line beside it.
    EXPECT_EQ(blocks[1], "run and end.");
}

// Rows without lines around them, each drawn as one text.
TEST(PageModel, DatesInFrontOfWordsAreAColumnHoweverTheirLettersAreDrawn) {
    std::string drawn;
    std::vector<std::string> expected;
    const char* const rows[][2] = {{"01.07.", "Balance"},      {"03.07.", "Wages"},
                                   {"05.07.", "Cash machine"}, {"08.07.", "Water"},
                                   {"15.07.", "Rent"},         {"22.07.", "Present from Peter"}};
    int y = 700;
    for (const auto& [date, what] : rows) {
        // A date is 27.8 wide and ends at 77.8, so 12.2 of white is left before 90. As each letter
        // is drawn by itself, no text shows where the date ends; that the words begin at 90 in all
        // six rows does.
        drawn += spelled(date, 10, 50, y) + spelled(what, 10, 90, y);
        expected.insert(expected.end(), {date, what});
        y -= 20;
    }
    const std::vector<std::string> texts = texts_of(read({}, drawn));
    EXPECT_EQ(texts, expected);
}

TEST(PageModel, GapsThroughSeveralRowsPartCells) {
    // Each gap is 15 wide, but the columns do not begin at one place: Dun, Ayr and Elm differ in
    // width, so the second words stand at about 83.3, 80 and 82.2. The white that all rows share,
    // from about 68.3 to 80, is what parts them.
    std::string rows = "BT /F1 10 Tf 50 700 Td ";
    for (const char* row : {"(Dun) -1500 (early) -1500 (off)", "(Ayr) -1500 (early) -1500 (late)",
                            "(Elm) -1500 (early) -1500 (off)"})
        rows += "[" + std::string(row) + "] TJ 0 -14 Td ";
    // A set, as only the cut matters: no run may hold words of two cells. Words that come in
    // several rows, such as early, fall together, and the blanks and line breaks in front of a run
    // are dropped.
    std::set<std::string> cells;
    for (const TextBlock& block : read({}, rows + "ET ")) {
        for (const TextRun& run : block.runs)
            cells.insert(run.text.substr(run.text.find_first_not_of("\n ")));
    }
    EXPECT_EQ(cells, (std::set<std::string>{"Dun", "Ayr", "Elm", "early", "late", "off"}));
}

TEST(PageModel, ChartsHoldTheirWords) {
    const PageTextLayout layout = read({{40, 600, "0"},
                                        {40, 690, "10"},
                                        {150, 660, "Sales"},
                                        {60, 588, "May"},
                                        {300, 588, "June"},
                                        {50, 540, sentence},
                                        {50, 528, sentence},
                                        {50, 516, "until it ends."}},
                                       "60 600 m 100 650 l 200 620 l 310 700 l S");
    // The running text has three lines and each word of the chart one, so the number of lines
    // tells which blocks should have a figure. 0 at x = 40 and the months on 588 lie outside the
    // drawn line, which begins at 60 and goes no lower than 600, and still belong to it.
    for (const TextBlock& block : layout)
        EXPECT_EQ(block.place.figure.has_value(), block.place.lines.size() == 1) << text_of(block);
}

// "text row column", with the last one as well where it reaches over several.
std::vector<std::string> cells_of(const PageTextLayout& layout) {
    const auto written = [](const TableSpan& span) {
        const std::string first = " " + std::to_string(span.first);
        return span.first == span.last ? first : first + "-" + std::to_string(span.last);
    };
    std::vector<std::string> all;
    for (const TextBlock& block : layout) {
        const std::optional<TableCell>& cell = block.place.in_table;
        if (cell) all.push_back(text_of(block) + written(cell->rows) + written(cell->columns));
    }
    return all;
}

// Some tables have lines between their columns only, and none at their sides.
TEST(PageModel, OuterColumnsBelongToTheirTable) {
    // The uprights at 150 and 250 close the middle column alone. The level lines go from 50 to 350
    // and so show that there is a column on either side of it.
    const PageTextLayout layout = read({{50, 700, "Iron"},
                                        {155, 700, "11.00"},
                                        {255, 700, "Zenica"},
                                        {50, 680, "Zinc"},
                                        {155, 680, "21.00"},
                                        {255, 680, "Celje"}},
                                       "150 670 .5 45 re f 250 670 .5 45 re f 50 670 300 .5 re f "
                                       "50 693 300 .5 re f 50 715 300 .5 re f ");
    EXPECT_EQ(cells_of(layout), (std::vector<std::string>{"Iron 0 0", "11.00 0 1", "Zenica 0 2",
                                                          "Zinc 1 0", "21.00 1 1", "Celje 1 2"}));
}

// A heading beside them is no cell, but the begin of another column.
TEST(PageModel, ColumnsOfCellsBesideATextKeepTheirRows) {
    const PageTextLayout layout = read({{50, 700, "Hours"},
                                        {50, 682, "12.00"},
                                        {50, 664, "19.00"},
                                        {200, 673, sentence},
                                        {200, 661, sentence},
                                        {200, 649, "until it ends."}},
                                       "BT /F1 16 Tf 200 693 Td (Ann Dale) Tj ET ");
    std::vector<std::string> cells = cells_of(layout);
    // Cuts off whatever cells may follow. With fewer than three, empty strings would be added, and
    // the comparison would fail just the same.
    cells.resize(3);
    // The row numbers leave out 1: they rise from top to bottom but need not follow one another,
    // so what can be relied on is their order.
    EXPECT_EQ(cells, (std::vector<std::string>{"Hours 0 0", "12.00 2 0", "19.00 3 0"}));
}

// Forms have labels with empty cells between them.
TEST(PageModel, EmptyCellsPartNoTable) {
    // Four columns, 100 wide each, of which the second and the fourth hold nothing. The reader has
    // to step over an empty cell from Surname to Name; if the gap ended the table, Born would come
    // second.
    std::string lines;
    for (const char* row : {"670", "695", "720"})
        lines += "50 " + std::string(row) + " 400 .5 re f ";
    for (const char* column : {"50", "150", "250", "350", "450"})
        lines += column + std::string(" 670 .5 50.5 re f ");
    const std::vector<std::string> texts = texts_of(read(
        {{55, 702, "Surname"}, {255, 702, "Name"}, {55, 677, "Born"}, {255, 677, "Phone"}}, lines));
    EXPECT_EQ(texts, (std::vector<std::string>{"Surname", "Name", "Born", "Phone"}));
}

// As close as the lines of one text, and without anything that marks them as names.
TEST(PageModel, NamesAndValuesThatWereWrittenInTurnStandInRows) {
    // The words are listed row by row, and that order is the evidence here. With 12 between the
    // lines, each side could just as well be one text of three lines.
    const PageTextLayout layout = read({{50, 700, "Phone"},
                                        {140, 700, "by van, Thursday"},
                                        {50, 688, "Your reference"},
                                        {140, 688, "side door"},
                                        {50, 676, "Delivery"},
                                        {140, 676, "net"}});
    EXPECT_EQ(layout.size(), 6U);
}

// One gutter goes through all of it.
TEST(PageModel, AddressesBelowATableAreNoRowsOfIt) {
    // The addresses use the same two columns as the amounts, at 50 and 300. They differ in how
    // they were written, each as a whole before the other, and they begin 30 below a table whose
    // rows are 20 apart.
    const std::vector<std::string> texts = texts_of(read({{50, 700, "Paint"},
                                                          {300, 700, "12.00"},
                                                          {50, 680, "Together"},
                                                          {300, 680, "19.00"},
                                                          {50, 650, "Rowan Quayle"},
                                                          {50, 634, "Mill Lane 5"},
                                                          {50, 618, "Wells"},
                                                          {300, 650, "Jasper Marsden"},
                                                          {300, 634, "Church Street 8"},
                                                          {300, 618, "Upton"}}));
    EXPECT_EQ(texts, (std::vector<std::string>{"Paint", "12.00", "Together", "19.00",
                                               "Rowan Quayle\nMill Lane 5\nWells",
                                               "Jasper Marsden\nChurch Street 8\nUpton"}));
}

// Its rows stand as close as the lines of one text.
TEST(PageModel, RowsWithAnEmptyCellAreRows) {
    // The third row has no time, so 18.00 and 19.30 have a hole below them before 10.00 comes. The
    // hole may neither join the rows nor move Iona to another place in the order.
    const std::vector<std::string> texts = texts_of(read({{50, 700, "First steps"},
                                                          {140, 700, "Monday"},
                                                          {210, 700, "18.00"},
                                                          {260, 700, "Iona"},
                                                          {50, 688, "Lead climbing"},
                                                          {140, 688, "Wednesday"},
                                                          {210, 688, "19.30"},
                                                          {260, 688, "Struan"},
                                                          {50, 676, "Youth team"},
                                                          {140, 676, "Friday"},
                                                          {260, 676, "Iona"},
                                                          {50, 664, "Yoga"},
                                                          {140, 664, "Sunday"},
                                                          {210, 664, "10.00"},
                                                          {260, 664, "Ruth"}}));
    EXPECT_EQ(texts,
              (std::vector<std::string>{"First steps", "Monday", "18.00", "Iona", "Lead climbing",
                                        "Wednesday", "19.30", "Struan", "Youth team", "Friday",
                                        "Iona", "Yoga", "Sunday", "10.00", "Ruth"}));
}

// It was written behind the rest of the row above it, while other cells have all lines at once.
TEST(PageModel, RowsMayHoldNothingButTheirFirstCell) {
    // The place in the list makes the difference. "brushes that it takes" comes before 52.00, so
    // it is the second line of a cell that is still being written; "Winter berth" comes after
    // 78.00 has ended its row. Both are 12 below the text above them.
    const std::vector<std::string> texts = texts_of(read({{50, 700, "Paint for the hull, and all"},
                                                          {50, 688, "brushes that it takes"},
                                                          {260, 700, "52.00"},
                                                          {50, 676, "Mast down"},
                                                          {260, 676, "78.00"},
                                                          {50, 664, "Winter berth"},
                                                          {50, 652, "Together"},
                                                          {260, 652, "130.00"}}));
    EXPECT_EQ(texts, (std::vector<std::string>{"Paint for the hull, and all\nbrushes that it takes",
                                               "52.00", "Mast down", "78.00", "Winter berth",
                                               "Together", "130.00"}));
}

// Browsers put cells with fewer lines in the middle of their row.
TEST(PageModel, CellsThatStandInTheMiddleOfTheirRowsAreOfIt) {
    // The cells with two lines lie evenly around the height of their row: 706 and 694 around 700,
    // 664 and 652 around 658. None of these lines is level with the date beside it, but the middle
    // of the cell is.
    const std::vector<std::string> texts = texts_of(read({{50, 700, "Date"},
                                                          {120, 700, "Against"},
                                                          {300, 706, "Push"},
                                                          {300, 694, "back"},
                                                          {50, 676, "4 March"},
                                                          {120, 676, "Melton Thirds"},
                                                          {300, 676, "12.30"},
                                                          {50, 658, "11 March"},
                                                          {120, 664, "Rugby East, a match with"},
                                                          {120, 652, "extra time if needed"},
                                                          {300, 658, "13.00"}}));
    EXPECT_EQ(texts, (std::vector<std::string>{
                         "Date", "Against", "Push\nback", "4 March", "Melton Thirds", "12.30",
                         "11 March", "Rugby East, a match with\nextra time if needed", "13.00"}));
}

// The paragraph below them was written right after the last one.
TEST(PageModel, TheLastRowMayHaveACellOfSeveralLines) {
    // "in" is listed before 2.10.2028, so it belongs to the cell of Moving and not to a new row.
    // The paragraph comes after that date and 24 lower, twice the distance of the lines in a cell.
    const std::vector<std::string> texts =
        texts_of(read({{50, 700, "Carpets"},
                       {130, 700, "in all rooms but the kitchen"},
                       {130, 688, "and the bath"},
                       {50, 670, "Keys"},
                       {130, 670, "4.3.2028"},
                       {50, 652, "Moving"},
                       {50, 640, "in"},
                       {130, 652, "2.10.2028"},
                       {50, 616, "Please bring the keys back."}}));
    EXPECT_EQ(texts, (std::vector<std::string>{
                         "Carpets", "in all rooms but the kitchen\nand the bath", "Keys",
                         "4.3.2028", "Moving\nin", "2.10.2028", "Please bring the keys back."}));
}

// Some programs write the marks of all items at the end.
TEST(PageModel, ItemsAreOneTextThoughTheirMarksWereWrittenLater) {
    // The marks are at 50 and the texts at 65, and they meet by their heights: 1. with the line on
    // 700 and 2. with the one on 676. The second mark also has to part "Order a skip" from the
    // line above it, which is no further away than the lines of one item.
    const std::vector<std::string> texts =
        texts_of(read({{50, 740, "Ruth Amsel, who keeps"},
                       {50, 728, "the keys of the house"},
                       {300, 740, "Tom Dale"},
                       {300, 728, "Mill Lane 5"},
                       {65, 700, "Ask the neighbours whether they will be at home"},
                       {65, 688, "when the new windows come"},
                       {65, 676, "Order a skip"},
                       {50, 700, "1."},
                       {50, 676, "2."}}));
    EXPECT_EQ(texts, (std::vector<std::string>{
                         "Ruth Amsel, who keeps\nthe keys of the house", "Tom Dale\nMill Lane 5",
                         "1. Ask the neighbours whether they will be at home\nwhen the new windows "
                         "come",
                         "2. Order a skip"}));
}

TEST(PageModel, NamesThatEndInColonsStandInRowsWithTheirValues) {
    // Each side is written to its end before the other, which alone would speak for two texts of
    // three lines. The colons at the end of the names outweigh that and make six blocks.
    const PageTextLayout layout = read({{50, 700, "Name:"},
                                        {50, 688, "Street:"},
                                        {50, 676, "Date:"},
                                        {120, 700, "Ruth Amsel"},
                                        {120, 688, "Mill Lane 5"},
                                        {120, 676, "11 December"}});
    EXPECT_EQ(layout.size(), 6U);
}

// Unlike the address, they belong together, though each column was written by itself.
TEST(PageModel, NamesStandInRowsWithTheNumbersBesideThem) {
    // Three columns on the same three heights, and each is written by itself. The values on the
    // right begin with numbers, which makes the words beside them their names.
    const std::vector<std::string> texts = texts_of(read({{50, 700, "Ann Dale"},
                                                          {50, 688, "Mill Lane 5"},
                                                          {50, 676, "4600 Wells"},
                                                          {300, 700, "Order"},
                                                          {300, 688, "Date"},
                                                          {300, 676, "Valid"},
                                                          {400, 700, "1047"},
                                                          {400, 688, "8 March 2028"},
                                                          {400, 676, "30 days"}}));
    // The address is read first, as one text, and is not drawn into the rows; from there on each
    // name is followed by its value.
    EXPECT_EQ(texts, (std::vector<std::string>{"Ann Dale\nMill Lane 5\n4600 Wells", "Order", "1047",
                                               "Date", "8 March 2028", "Valid", "30 days"}));
}

// A line added to one of the values has nothing beside it.
TEST(PageModel, RowsStayApartWhereOneHasMoreLines) {
    // The added line is 14 below "fluent" and the next row 16 below the added line, so the
    // distances hardly differ. That nothing stands to the left of it on 670 shows that it begins
    // no row.
    const std::vector<std::string> texts = texts_of(read({{50, 700, "Dutch"},
                                                          {120, 700, "mother tongue"},
                                                          {50, 684, "English"},
                                                          {120, 684, "fluent"},
                                                          {120, 670, "also at work"},
                                                          {50, 654, "French"},
                                                          {120, 654, "simple talks"}}));
    EXPECT_EQ(texts, (std::vector<std::string>{"Dutch", "mother tongue", "English",
                                               "fluent\nalso at work", "French", "simple talks"}));
}

// Few lines are full by chance.
TEST(PageModel, ParagraphsOfOneLineStayApart) {
    // Each of the three is 23 below the one before, more than twice the size of the letters. They
    // end close to each other, which could look like a common right edge, but no line is broken
    // there.
    EXPECT_EQ(read({{50, 700, "Your invoice of 3 May for the new windows and doors"},
                    {50, 677, "Dear Mrs Dale, dear Mr Dale and dear children"},
                    {50, 654, "We ask you for a copy of the guarantee"}})
                  .size(),
              3U);
}

// Behind a label, numbers below each other are no column of amounts.
TEST(PageModel, AddressesStayWholeBesideNumbersWithLabels) {
    // Here the colons stand inside the texts, with the number behind them in the same line. The
    // right side therefore is no column of names or of values but one text of three lines, and it
    // gives the address nothing to make rows with.
    const std::vector<std::string> texts =
        texts_of(read({{50, 700, "Ann Dale"},
                       {50, 688, "Mill Lane 5"},
                       {50, 676, "4600 Wells"},
                       {340, 700, "Group: A"},
                       {340, 688, "Card: 2345 120488"},
                       {340, 676, "IBAN: AT61 1904 3002 3457 3201"}}));
    EXPECT_EQ(texts, (std::vector<std::string>{
                         "Ann Dale\nMill Lane 5\n4600 Wells",
                         "Group: A\nCard: 2345 120488\nIBAN: AT61 1904 3002 3457 3201"}));
}

// Their lines stand at the same heights as the rows beside them.
TEST(PageModel, WhatWasWrittenApartIsNoTable) {
    // Five columns share the heights 700, 686 and 672. The two addresses are each written as a
    // whole, and only the last two columns in turn, a name and then its value. So twelve words
    // give eight blocks: two addresses and six cells.
    const std::vector<std::string> texts = texts_of(read({{50, 700, "Ann Dale"},
                                                          {50, 686, "Mill Lane 5"},
                                                          {50, 672, "4600 Wells"},
                                                          {200, 700, "Dale & Sons"},
                                                          {200, 686, "Harbour 12"},
                                                          {200, 672, "4610 Upton"},
                                                          {400, 700, "Number"},
                                                          {480, 700, "2027-034"},
                                                          {400, 686, "Date"},
                                                          {480, 686, "12 April 2027"},
                                                          {400, 672, "Due"},
                                                          {480, 672, "26 April 2027"}}));
    EXPECT_EQ(texts, (std::vector<std::string>{
                         "Ann Dale\nMill Lane 5\n4600 Wells", "Dale & Sons\nHarbour 12\n4610 Upton",
                         "Number", "2027-034", "Date", "12 April 2027", "Due", "26 April 2027"}));
}

TEST(PageModel, TextGoesOnBelowTheTableThatItBeginsBeside) {
    std::string lines;
    for (const char* row : {"640", "680", "720"})
        lines += "400 " + std::string(row) + " 150 .5 re f ";
    for (const char* column : {"400", "470", "550"})
        lines += column + std::string(" 640 .5 80.5 re f ");
    // With these words added the line is about 430 wide and reaches to 480, past the left side of
    // the table at 400. It can do so because it stands on 632, below the table's end at 640.
    const std::string longer = std::string(sentence) + " below the table that is beside it until";
    std::vector<std::string> texts;
    // The second paragraph begins on 656, still beside the table, and goes on below it. It has to
    // stay one block and be read after the cells, while the first paragraph is read before them.
    for (const TextBlock& block : read({{50, 712, sentence},
                                        {50, 700, sentence},
                                        {50, 688, "until it ends."},
                                        {50, 656, sentence},
                                        {50, 644, sentence},
                                        {50, 632, longer.c_str()},
                                        {50, 620, "it ends."},
                                        {405, 702, "Route"},
                                        {475, 702, "Miles"},
                                        {405, 662, "Hill"},
                                        {475, 662, "9"}},
                                       lines))
        texts.push_back(text_of(block).substr(0, 5));
    // Five letters tell the blocks apart except for the two paragraphs, which begin alike; that
    // there are two of them, around the table, is what counts.
    EXPECT_EQ(texts, (std::vector<std::string>{"these", "Route", "Miles", "Hill", "9", "these"}));
}

TEST(PageModel, ALineAcrossAllColumnsEndsThem) {
    // The line goes from 40 to 580 and so crosses both columns. "The end" is below it but in the
    // left column, and by columns alone it would be read before the text on the right.
    const PageTextLayout layout = read({{40, 700, sentence},
                                        {40, 688, sentence},
                                        {40, 676, "until it ends."},
                                        {40, 650, "The end"},
                                        {340, 700, sentence},
                                        {340, 688, "until it ends."}},
                                       "40 666 540 .5 re f");
    ASSERT_FALSE(layout.empty());
    EXPECT_EQ(text_of(layout.back()), "The end");
}

TEST(PageModel, CellsStandInRowsAndColumns) {
    // The two numbers behind a text are its row and column, counted from 0. An empty cell still
    // takes up its number: the sum 137.50 is in column 2 although nothing stands in column 1 of
    // its row.
    const struct {
        // A table need not hold figures. The duty rota is found from words that begin at the same
        // places in three rows.
        const char* what;
        // A text that reaches over two columns gets both. "what both halves brought" goes from 205
        // to about 317 and so lies above 11.00 at 200 and 12.00 at 300, hence 1-2. Payments out
        // and in never share a row, and still 14.00 has to be in column 3 and not in 2.
        std::vector<Word> words;
        // The numbers 7 to 12 all end at 60, as in 54.44 + 5.56 and 48.88 + 11.12, and the names
        // begin at 63. That gap of 3 is hardly wider than a blank of 2.78, so the shared edges in
        // six rows have to make the column.
        std::vector<std::string> cells;
    } cases[] = {
        {"short figures at the right of their column, and a sum in the last one",
         {{50, 700, "Item"},
          {200, 700, "Quantity"},
          {300, 700, "Price"},
          {50, 686, "Paper"},
          {227, 686, "12"},
          {304, 686, "4.50"},
          {50, 672, "Ink"},
          {232, 672, "2"},
          {298, 672, "41.75"},
          {50, 658, "Together"},
          {293, 658, "137.50"}},
         {"Item 0 0", "Quantity 0 1", "Price 0 2", "Paper 1 0", "12 1 1", "4.50 1 2", "Ink 2 0",
          "2 2 1", "41.75 2 2", "Together 3 0", "137.50 3 2"}},
        {"a heading above two columns",
         {{50, 700, "Metal"},
          {205, 700, "what both halves brought"},
          {50, 686, "Iron"},
          {200, 686, "11.00"},
          {300, 686, "12.00"},
          {50, 672, "Zinc"},
          {200, 672, "21.00"},
          {300, 672, "22.00"}},
         {"Metal 0 0", "what both halves brought 0 1-2", "Iron 1 0", "11.00 1 1", "12.00 1 2",
          "Zinc 2 0", "21.00 2 1", "22.00 2 2"}},
        {"a duty rota of words alone",
         {{50, 700, "Name"},
          {150, 700, "Mon"},
          {230, 700, "Tue"},
          {50, 687, "Petra Kolar"},
          {150, 687, "early"},
          {230, 687, "late"},
          {50, 674, "Jan Dvorak"},
          {150, 674, "late"},
          {230, 674, "off"}},
         {"Name 0 0", "Mon 0 1", "Tue 0 2", "Petra Kolar 1 0", "early 1 1", "late 1 2",
          "Jan Dvorak 2 0", "late 2 1", "off 2 2"}},
        {"payments out and in, never both, at the top of the page",
         {{50, 760, "3 June"},
          {150, 760, "Bakery"},
          {300, 760, "6.20"},
          {50, 746, "4 June"},
          {150, 746, "Refund"},
          {400, 746, "14.00"},
          {50, 732, "7 June"},
          {150, 732, "Savings"},
          {300, 732, "3.00"}},
         {"3 June 0 0", "Bakery 0 1", "6.20 0 2", "4 June 1 0", "Refund 1 1", "14.00 1 3",
          "7 June 2 0", "Savings 2 1", "3.00 2 2"}},
        {"names and what is said of them",
         {{50, 700, "Tenant:"},
          {150, 700, "Ruth Amsel and Tom Amsel"},
          {50, 684, "Rent:"},
          {150, 684, "820 euros a month"},
          {50, 668, "Term:"},
          {150, 668, "two years"}},
         {"Tenant: 0 0", "Ruth Amsel and Tom Amsel 0 1", "Rent: 1 0", "820 euros a month 1 1",
          "Term: 2 0", "two years 2 1"}},
        {"a sentence in the row of a table",
         {{50, 520, "No."},
          {90, 520, "What"},
          {450, 520, "Who"},
          {520, 520, "Until"},
          {50, 480, "1"},
          {90, 486, sentence},
          {90, 474, "until it ends."},
          {450, 480, "Ruth"},
          {520, 480, "June"},
          {50, 454, "2"},
          {90, 454, "Ask the choir"},
          {450, 454, "Jonas"},
          {520, 454, "May"}},
         {"No. 0 0", "What 0 1", "Who 0 2", "Until 0 3", "1 1 0",
          std::string(sentence) + "\nuntil it ends. 1 1", "Ruth 1 2", "June 1 3", "2 2 0",
          "Ask the choir 2 1", "Jonas 2 2", "May 2 3"}},
        {"numbers no further from their names than words",
         {{54.44, 700, "7"},  {63, 700, "Hvar"}, {150, 700, "Pier"},  {200, 700, "3.00"},
          {54.44, 688, "8"},  {63, 688, "Vis"},  {150, 688, "Inn"},   {200, 688, "3.10"},
          {54.44, 676, "9"},  {63, 676, "Brac"}, {150, 676, "Tower"}, {200, 676, "3.20"},
          {48.88, 664, "10"}, {63, 664, "Cres"}, {150, 664, "Quay"},  {200, 664, "3.30"},
          {48.88, 652, "11"}, {63, 652, "Rab"},  {150, 652, "Mole"},  {200, 652, "3.40"},
          {48.88, 640, "12"}, {63, 640, "Krk"},  {150, 640, "Fort"},  {200, 640, "3.50"}},
         {"7 0 0",    "Hvar 0 1", "Pier 0 2", "3.00 0 3", "8 1 0",     "Vis 1 1",
          "Inn 1 2",  "3.10 1 3", "9 2 0",    "Brac 2 1", "Tower 2 2", "3.20 2 3",
          "10 3 0",   "Cres 3 1", "Quay 3 2", "3.30 3 3", "11 4 0",    "Rab 4 1",
          "Mole 4 2", "3.40 4 3", "12 5 0",   "Krk 5 1",  "Fort 5 2",  "3.50 5 3"}},
        {"a row with nothing but a name",
         {{50, 700, "Fish"},
          {200, 700, "450"},
          {50, 686, "Soup"},
          {200, 686, "120"},
          {50, 672, "Hall"},
          {50, 658, "Cloths"},
          {205.56, 658, "80"}},
         {"Fish 0 0", "450 0 1", "Soup 1 0", "120 1 1", "Hall 2 0", "Cloths 3 0", "80 3 1"}},
        {"running text ends a table",
         {{50, 700, "Iron"},
          {200, 700, "11.00"},
          {50, 686, "Zinc"},
          {200, 686, "21.00"},
          {50, 650, sentence},
          {50, 636, sentence},
          {50, 622, "until it ends."},
          {50, 586, "Salt"},
          {200, 586, "31.00"},
          {50, 572, "Lime"},
          {200, 572, "41.00"}},
         {"Iron 0 0", "11.00 0 1", "Zinc 1 0", "21.00 1 1", "Salt 2 2", "31.00 2 3", "Lime 3 2",
          "41.00 3 3"}},
    };
    // Rows and columns are counted over the whole page. In the last case Salt begins the second
    // table at row 2 and column 2, although it stands at 50 just like Iron, so cells of two tables
    // do not share a number.
    for (const auto& [what, words, cells] : cases)
        EXPECT_EQ(cells_of(read(words)), cells) << what;
}

}  // namespace
}  // namespace orvan::pdf

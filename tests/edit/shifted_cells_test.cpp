/*
 * Checks that an edit is named when it moves the cells beside the one it changes. Each page is a
 * single text that draws a whole row, so the cells are known only by their stops and the places of
 * their letters. An edit gives the new text of the row, and the layout after it says where the
 * letters ended up.
 */
#include <gtest/gtest.h>

#include "edit/read_back.h"

namespace orvan::edit {
namespace {

struct Cell {
    float x;
    std::string text;
};

// One text that draws several cells. Letters are a hundredth of the page wide and two high.
pdf::PageTextLayout page_with_row(const std::vector<Cell>& cells, float y = 0.1F) {
    pdf::TextRun run;
    for (const Cell& cell : cells) {
        // The blank between two cells gets an empty box, so that boxes and letters keep the same
        // indices. The stop is the index of the next cell's first letter: 5 for "25" after "Fish".
        if (!run.text.empty()) {
            run.text += ' ';
            run.char_boxes.push_back({cell.x, y, 0, 0});
            run.stops.push_back(static_cast<std::uint32_t>(run.text.size()));
        }
        for (std::size_t i = 0; i < cell.text.size(); ++i)
            run.char_boxes.push_back({cell.x + 0.01F * static_cast<float>(i), y, 0.009F, 0.02F});
        run.text += cell.text;
    }
    pdf::TextBlock block;
    block.object_ids = {0};
    block.runs = {run};
    block.place.lines = {{}};
    return {block};
}

TEST(ShiftedCells, AreFoundBesideTheChangedOne) {
    const pdf::PageTextLayout before = page_with_row({{0.1F, "Fish"}, {0.3F, "25"}, {0.4F, "1"}});
    // A number may grow to the left as long as its right edge stays: "25" from 0.3 and "125" from
    // 0.29 both end at 0.319.
    const struct {
        const char* what;
        const char* text;
        pdf::PageTextLayout after;
        bool is_shifted;
    } cases[] = {
        {"a longer label", "Fish and crabs 25 1",
         page_with_row({{0.1F, "Fish and crabs"}, {0.3F, "25"}, {0.4F, "1"}}), false},
        {"one that pushes the numbers", "Fish and crabs 25 1",
         page_with_row({{0.1F, "Fish and crabs"}, {0.4F, "25"}, {0.5F, "1"}}), true},
        {"a number that grows to the left", "Fish 125 1",
         page_with_row({{0.1F, "Fish"}, {0.29F, "125"}, {0.4F, "1"}}), false},
        {"and takes the label along", "Fish 125 1",
         page_with_row({{0.09F, "Fish"}, {0.29F, "125"}, {0.4F, "1"}}), true},
        {"a row that went down as a whole", "Fishes 25 1",
         page_with_row({{0.1F, "Fishes"}, {0.3F, "25"}, {0.4F, "1"}}, 0.2F), false},
        {"a cell that was emptied", "Fish 1", page_with_row({{0.1F, "Fish"}, {0.3F, "1"}}), true},
    };
    for (const auto& test : cases) {
        TextEdit edit{0, {0}, {{}}, {}};
        // The edit holds the whole row as one run, with the cells that did not change.
        edit.new_runs[0].text = test.text;
        const TextEditResult result;
        EXPECT_EQ(find_shifting_edits(before, test.after, {{&edit, &result}}).size(),
                  test.is_shifted ? 1u : 0u)
            << test.what;
    }
}

}  // namespace
}  // namespace orvan::edit

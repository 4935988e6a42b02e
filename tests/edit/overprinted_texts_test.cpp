/*
 * Checks that edits are named when letters newly come to stand on others. The pages are built by
 * hand as layouts before and after, and the answer gives the places of the edits in the list.
 */
#include <gtest/gtest.h>

#include "edit/read_back.h"

namespace orvan::edit {
namespace {

// A text whose letters are a hundredth of the page wide and two high.
pdf::TextBlock text_at(std::uint64_t id, float x, float y, const std::string& text) {
    pdf::TextRun run;
    run.text = text;
    for (std::size_t i = 0; i < text.size(); ++i)
        run.char_boxes.push_back({x + 0.01F * static_cast<float>(i), y, 0.009F, 0.02F});
    pdf::TextBlock block;
    block.id = id;
    block.object_ids = {id};
    block.runs = {run};
    return block;
}

TEST(OverprintedTexts, AreFoundHoweverTheParagraphsWereRead) {
    const pdf::PageTextLayout before{text_at(0, 0.1F, 0.1F, "old"), text_at(1, 0.2F, 0.1F, "next"),
                                     text_at(2, 0.1F, 0.2F, "____"), text_at(3, 0.1F, 0.2F, "me")};
    const TextEdit longer{0, {0}, {}, {}}, other{3, {3}, {}, {}};
    const TextEditResult result;
    // The edit of text 3 comes first, so a 0 in `found` means that one and a 1 means the edit of
    // text 0.
    const std::vector<MadeEdit> edits{{&other, &result}, {&longer, &result}};
    const struct {
        const char* what;
        pdf::PageTextLayout after;
        std::vector<std::size_t> found;
    } cases[] = {
        {"nothing new", before, {}},
        {"as long as there is room", {text_at(0, 0.1F, 0.1F, "as long as"), before[1]}, {}},
        {"longer than that", {text_at(0, 0.1F, 0.1F, "longer than that"), before[1]}, {1}},
        {"on a line to write on", {before[2], text_at(3, 0.1F, 0.2F, "mine")}, {}},
        {"moved onto others", {text_at(1, 0.1F, 0.4F, "a"), text_at(2, 0.1F, 0.4F, "b")}, {0, 1}},
    };
    for (const auto& test : cases)
        EXPECT_EQ(find_overprinting_edits(before, test.after, edits), test.found) << test.what;
}

}  // namespace
}  // namespace orvan::edit

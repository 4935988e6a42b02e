#include <gtest/gtest.h>

#include "edit/read_back.h"

namespace orvan::edit {
namespace {

// A text whose letters are a hundredth of the page wide and two high.
pdf::TextRun run_at(float x, float y, const std::string& text) {
    pdf::TextRun run;
    run.text = text;
    for (std::size_t i = 0; i < text.size(); ++i)
        run.char_boxes.push_back({x + 0.01F * static_cast<float>(i), y, 0.009F, 0.02F});
    return run;
}

// "we hold it for |ten days| from today" and "|at the old price": the middle of the first line
// passes for a paragraph of its own.
pdf::PageTextLayout misread_page(const std::string& end, const std::string& next_line) {
    pdf::TextBlock block, other;
    block.object_ids = {0, 1, 3};
    block.runs = {run_at(0.1F, 0.1F, "we hold it for"), run_at(0.25F, 0.1F, end),
                  run_at(0.1F, 0.13F, next_line)};
    block.place.lines = {{.first_run = 0}, {.first_run = 2}};
    other.id = 2;
    other.object_ids = {2};
    other.runs = {run_at(0.34F, 0.1F, "from today")};
    other.place.lines = {{}};
    return {block, other};
}

TEST(TornSentences, AreFoundThoughTheParagraphsWereMisread) {
    const pdf::PageTextLayout before = misread_page("ten days", "at the old price");
    const TextEdit edit{0, {0, 1, 3}, {}, {}};
    const TextEditResult result;
    const struct {
        const char* what;
        pdf::PageTextLayout after;
        bool is_torn;
    } cases[] = {
        {"a word within the line", misread_page("six days", "at the old price"), false},
        {"the word before the other text", misread_page("ten week", "at the old price"), false},
        {"a word of the next line", misread_page("ten days", "for the old price"), false},
        {"words that went on in the next line", misread_page("three", "hundred days at the"), true},
    };
    for (const auto& test : cases) {
        EXPECT_EQ(find_tearing_edits(before, test.after, {{&edit, &result}}).size(),
                  test.is_torn ? 1u : 0u)
            << test.what;
    }
}

}  // namespace
}  // namespace orvan::edit

#include "edit/read_back.h"

#include <gtest/gtest.h>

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
    block.place.lines = {{}};
    return block;
}

// One paragraph of both.
pdf::TextBlock joined(pdf::TextBlock first, const pdf::TextBlock& second) {
    first.object_ids.push_back(second.id);
    first.runs.push_back(second.runs[0]);
    return first;
}

TEST(KeptTexts, StayOrMoveWithTheirParagraph) {
    const pdf::TextBlock title = text_at(0, 0.1F, 0.1F, "title");
    const auto text = [](float upper, float lower, const char* words = "words") {
        return joined(text_at(1, 0.1F, upper, "upper"), text_at(2, 0.1F, lower, words));
    };
    const TextEdit edit{0, {0}, {}, {}};
    const TextEditResult result;
    const struct {
        const char* what;
        pdf::PageTextLayout after;
        bool is_kept;
    } cases[] = {
        {"all", {text_at(0, 0.3F, 0.2F, "changed"), text(0.2F, 0.23F)}, true},
        {"a line lower", {title, text(0.23F, 0.26F)}, true},
        {"read as two paragraphs",
         {title, text_at(1, 0.1F, 0.2F, "upper"), text_at(2, 0.1F, 0.23F, "words")},
         true},
        {"drawn by other texts",
         {title, text_at(7, 0.1F, 0.2F, "up"), text_at(8, 0.12F, 0.2F, "per"),
          text_at(9, 0.1F, 0.23F, "words")},
         true},
        {"cut in two", {title, text(0.2F, 0.26F)}, false},
        {"pushed aside",
         {title, text_at(1, 0.12F, 0.2F, "upper"), text_at(2, 0.12F, 0.23F, "words")},
         false},
        {"with another letter", {title, text(0.2F, 0.23F, "wards")}, false},
        {"gone", {title, text_at(1, 0.1F, 0.2F, "upper")}, false},
    };
    for (const auto& test : cases) {
        const auto found =
            find_displacing_edits({title, text(0.2F, 0.23F)}, test.after, {{&edit, &result}});
        EXPECT_EQ(found.empty(), test.is_kept) << test.what;
    }
}

TEST(OverprintedTexts, AreFoundHoweverTheParagraphsWereRead) {
    const pdf::PageTextLayout before{text_at(0, 0.1F, 0.1F, "old"), text_at(1, 0.2F, 0.1F, "next"),
                                     text_at(2, 0.1F, 0.2F, "____"), text_at(3, 0.1F, 0.2F, "me")};
    const TextEdit longer{0, {0}, {}, {}}, other{3, {3}, {}, {}};
    const TextEditResult result;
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

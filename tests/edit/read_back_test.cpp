/*
 * Checks how a page is compared with its state before some edits, to name those that harmed other
 * texts. Displaced and overprinted texts are tested on layouts built by hand, with places as
 * shares of the page. Torn tables need rules and grounds as well, so there small PDF pages are
 * made, loaded and inspected first. Each search gets the states before and after and a list of
 * edits with their results, and finding none means that the page is as it should be.
 */
#include "edit/read_back.h"

#include <gtest/gtest.h>

#include "pdf/text/page_inspection.h"
#include "support/pdf_builder.h"

namespace orvan::edit {
namespace {

// A text whose letters are a hundredth of the page wide and two high.
pdf::TextBlock text_at(std::uint64_t id, float x, float y, const std::string& text) {
    pdf::TextRun run;
    run.text = text;
    // Letters begin 0.01 apart but are only 0.009 wide, so neighbours in a word do not touch.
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
    // Takes over one object and one run, so `second` has to be a text as text_at() makes it. The
    // paragraph keeps the id of the first.
    first.object_ids.push_back(second.id);
    first.runs.push_back(second.runs[0]);
    return first;
}

TEST(KeptTexts, StayOrMoveWithTheirParagraph) {
    const pdf::TextBlock title = text_at(0, 0.1F, 0.1F, "title");
    // The lines of the paragraph stand at 0.2 and 0.23 before the edit. Both may go down together,
    // as to 0.23 and 0.26, but 0.2 and 0.26 tear them apart.
    const auto text = [](float upper, float lower, const char* words = "words") {
        return joined(text_at(1, 0.1F, upper, "upper"), text_at(2, 0.1F, lower, words));
    };
    // Only the title is edited, so whatever happens to the other texts is a side effect.
    const TextEdit edit{0, {0}, {}, {}};
    const TextEditResult result;
    // What counts is where letters stand, not which text draws them: "up" at 0.1 and "per" at 0.12
    // put the same letters in the same places as "upper" did.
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

TEST(KeptTexts, GoDownToTheSideOnPagesThatAreShownTurned) {
    const TextEdit edit{0, {0}, {}, {}};
    const TextEditResult result;
    const pdf::TextBlock title = text_at(0, 0.1F, 0.1F, "title");
    // The last argument tells that the page is shown turned. Its lines then follow each other
    // along x, so a step of 0.1 in x counts as going down, and the same step in y as being pushed
    // aside.
    const auto displaces = [&](float x, float y) {
        return !find_displacing_edits({title, text_at(1, 0.2F, 0.2F, "words")},
                                      {title, text_at(1, x, y, "words")}, {{&edit, &result}}, 1)
                    .empty();
    };
    EXPECT_FALSE(displaces(0.3F, 0.2F));
    EXPECT_TRUE(displaces(0.2F, 0.3F));
}

TEST(OverprintedTexts, AreFoundHoweverTheParagraphsWereRead) {
    const pdf::PageTextLayout before{text_at(0, 0.1F, 0.1F, "old"), text_at(1, 0.2F, 0.1F, "next"),
                                     text_at(2, 0.1F, 0.2F, "____"), text_at(3, 0.1F, 0.2F, "me")};
    const TextEdit longer{0, {0}, {}, {}}, other{3, {3}, {}, {}};
    const TextEditResult result;
    // The numbers expected below are places in this list and not ids of texts: 1 is the edit of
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

// A page that paints these texts behind what else it draws.
pdf::PdfiumDocument page_with(std::string content,
                              const std::vector<std::pair<std::string, Point>>& texts) {
    // The texts come after the other content, so they are painted over the grounds. They go into
    // the PDF string as they are and must not hold brackets or backslashes of their own.
    for (const auto& [text, place] : texts) {
        content += " BT /F 10 Tf " + std::to_string(place.x) + ' ' + std::to_string(place.y) +
                   " Td (" + text + ") Tj ET";
    }
    // The objects refer to each other by their place in this list, counted from 1: the content is
    // the fourth and the font the fifth. Another order needs other numbers.
    return pdf::PdfiumDocument::load(std::make_shared<const Bytes>(
        build_pdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                   "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 200]/Contents 4 0 R"
                   "/Resources<</Font<</F 5 0 R>>>>>>",
                   stream_object(content), "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>"})));
}

TEST(DrawnTables, KeepTheirWords) {
    ASSERT_TRUE(pdf::bind_pdfium());
    // The ground reaches from 170 to 186, around the head at 174. The colour goes back to black at
    // the end, or the texts would be painted in the grey of the ground.
    const std::string ground = "0.8 g 20 170 160 16 re f 0 g ";
    const std::string rule = "20 150 m 180 150 l S ";
    // It lies 12 points below the other rule, just as far as the row goes down from 136 to 124.
    // Rule and row have to move together; either one alone tears the table.
    const std::string lower_rule = "20 138 m 180 138 l S ";
    const auto head = std::pair("Item", Point{30, 174});
    const auto before =
        page_with(ground + rule, {head, {"Bolts", {30, 136}}, {"4.20", {120, 136}}});
    const TextEdit edit{2, {2}, {}, {}};
    const TextEditResult result;
    const struct {
        const char* what;
        pdf::PdfiumDocument after;
        bool is_kept;
    } cases[] = {
        {"a longer head",
         page_with(ground + rule,
                   {{"Items sold", {30, 174}}, {"Bolts", {30, 136}}, {"4.20", {120, 136}}}),
         true},
        {"a line lower, with the rule",
         page_with(ground + lower_rule, {head, {"Bolts", {30, 124}}, {"4.20", {120, 124}}}), true},
        {"the rule alone is lower",
         page_with(ground + lower_rule, {head, {"Bolts", {30, 136}}, {"4.20", {120, 136}}}), false},
        {"half of the row is lower",
         page_with(ground + rule, {head, {"Bolts", {30, 136}}, {"4.20", {120, 124}}}), false},
        {"the head leaves its ground",
         page_with(ground + rule,
                   {{"Item", {30, 160}}, {"Bolts", {30, 136}}, {"4.20", {120, 136}}}),
         false},
    };
    // The page before is the same for all cases, so its texts are read once.
    const pdf::PageTextLayout texts = pdf::inspect_page_text(before, 0);
    for (const auto& test : cases) {
        const pdf::PageTextLayout now = pdf::inspect_page_text(test.after, 0);
        // The documents are handed over beside their texts, since rules and grounds are drawn and
        // are not part of the text layout.
        const auto found =
            find_tearing_edits({before, 0, texts}, {test.after, 0, now}, {{&edit, &result}});
        EXPECT_EQ(found.empty(), test.is_kept) << test.what;
    }
}

}  // namespace
}  // namespace orvan::edit

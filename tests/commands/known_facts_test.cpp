/*
 * Edits a document that stays open, step by step, and checks that what the program says of it
 * matches what a saved and newly opened copy says. The first test compares comments, form fields
 * and links after each change, then goes back one step with the last snapshot. The second makes
 * the same change to the open document and to a copy opened just before, and compares the answers
 * and the field lists. Both depend on the order of their changes, since page and annotation
 * numbers in later ones count on the earlier ones.
 */
#include <gtest/gtest.h>

#include "support/command_caller.h"
#include "support/pdf_builder.h"
#include "support/pdf_reading.h"

namespace orvan::commands {
namespace {

using nlohmann::json;

// A change keeps what is known of a document and stays true.
TEST(KnownFacts, AreTheSameAsOfTheSavedFile) {
    const TempFolder folder;
    const std::string pdf = folder / "a.pdf";
    const std::string out = folder / "out.pdf";
    // The second field has widgets on two pages, of which one does not name it.
    write_file(
        pdf,
        build_pdf({"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[7 0 R 8 0 R]/DA(/Helv 9 Tf)>>>>",
                   "<</Type/Pages/Kids[3 0 R 4 0 R 5 0 R]/Count 3/MediaBox 6 0 R>>",
                   "<</Type/Page/Parent 2 0 R/Annots[7 0 R 9 0 R]>>",
                   "<</Type/Page/Parent 2 0 R/Annots 11 0 R>>", "<</Type/Page/Parent 2 0 R>>",
                   "[0 0 400 600]", "<</Subtype/Widget/FT/Tx/T(a)/Rect[0 0 90 20]>>",
                   "<</FT/Tx/T(b)/Kids[9 0 R 10 0 R]>>",
                   "<</Subtype/Widget/Parent 8 0 R/Rect[0 50 90 70]>>",
                   "<</Subtype/Widget/Rect[0 50 90 70]>>", "[10 0 R 12 0 R]",
                   "<</Subtype/Text/Rect[0 90 20 110]/Contents(old)/NM(x)>>"}));
    // Objects count from 1 in the order given. Page 0 shows widgets 7 and 9, page 1 takes 10 and
    // 12 from the array in object 11. Widget 10 has no /Parent, so just the /Kids of field 8 tell
    // that it belongs to (b).
    CommandCaller program;
    const std::string id = program.open(pdf);

    const auto facts = [&](const std::string& document) {
        const auto ask = [&](const char* command, json arguments = json::object()) {
            arguments["documentId"] = document;
            return program.json(command, arguments);
        };
        return json{ask("list_comments"), ask("list_form_fields"),
                    ask("list_links_pages", {{"pages", {0, 1, 2}}})};
    };
    const json place = {{"x", 0.1}, {"y", 0.1}, {"width", 0.2}, {"height", 0.1}};
    const auto note = [](int page) {
        return json{{"op",
                     {{"kind", "addNote"},
                      {"page", page},
                      {"x", 0.5},
                      {"y", 0.5},
                      {"text", "new"},
                      {"author", "A"}}}};
    };
    // annotIndex counts through the page's /Annots, whatever their kind: (0, 1) is widget 9 and
    // (1, 0) is widget 10, both of field (b).
    const auto value = [](int page, int widget, const char* text) {
        return json{
            {"page", page}, {"annotIndex", widget}, {"patch", {{"kind", "text"}, {"value", text}}}};
    };
    // The order matters. Deleting annotation 1 of page 1 hits comment 12, which stands behind
    // widget 10. The new order {2, 0, 1} puts the former page 0 at index 1, and once page 0 is
    // deleted it is first again, so (0, 0) in the last change is widget 7.
    const std::pair<const char*, json> changes[] = {
        {"mutate_comments", note(2)},
        {"set_form_field_value", value(0, 1, "one")},
        {"commit_and_recompute", value(1, 0, "two")},
        {"add_link", {{"page", 0}, {"rect", place}, {"url", "https://example.org"}}},
        {"mutate_comments", note(0)},
        {"rotate_pages", {{"indices", {1}}, {"delta", 90}}},
        {"mutate_comments", {{"op", {{"kind", "delete"}, {"page", 1}, {"annotIndex", 1}}}}},
        {"move_pages", {{"newOrder", {2, 0, 1}}}},
        {"mutate_comments", note(1)},
        {"delete_pages", {{"indices", {0}}}},
        {"commit_and_recompute", value(0, 0, "three")},
    };
    json before;
    for (auto [command, arguments] : changes) {
        SCOPED_TRACE(command + arguments.dump());
        arguments["documentId"] = id;
        // Asked before the change, so that the program has already answered for this state, and an
        // answer kept from then would show up as a difference below.
        const json known = facts(id);
        const json answer = program.json(command, arguments);
        // Overwritten in each round: after the loop it holds the facts from before the last
        // change, and the snapshot that leads back to them.
        before = {{"facts", known}, {"bytes", answer.value("undoSnapshot", json())}};
        ASSERT_EQ(program.text("save_document", {{"documentId", id}, {"outputPath", out}}), "null");
        output_of("qpdf", {"--check", out});
        const json opened = program.json("open_pdf", {{"path", out}, {"opId", "test"}});
        EXPECT_EQ(facts(id), facts(opened["id"]));
        EXPECT_EQ(answer["meta"]["pageSizes"], opened["pageSizes"]);
    }
    program.json("restore_document_from_bytes", {{"documentId", id}, {"bytes", before["bytes"]}});
    EXPECT_EQ(facts(id), before["facts"]);
}

// Fields of which one is above another, one is calculated, and parts stand in objects of their own.
const std::vector<std::string> entangled_form = {
    "<</Type/Catalog/Pages 2 0 R/AcroForm 4 0 R>>",
    "<</Type/Pages/Kids[5 0 R 6 0 R 7 0 R]/Count 3/MediaBox[0 0 400 600]>>",
    "[8 0 R 9 0 R 10 0 R 11 0 R]",
    "<</Fields[12 0 R 14 0 R 15 0 R 9 0 R]/CO[14 0 R]/DA(/Helv 9 Tf)/NeedAppearances true>>",
    "<</Type/Page/Parent 2 0 R/Annots 3 0 R>>",
    "<</Type/Page/Parent 2 0 R/Annots[14 0 R 16 0 R]/Tabs/R>>",
    "<</Type/Page/Parent 2 0 R/Annots[15 0 R]>>",
    "<</Subtype/Text/Rect[0 90 20 110]/Contents(old)>>",
    "<</Subtype/Widget/FT/Tx/T(b)/V(2)/Rect[0 0 90 20]>>",
    "<</Subtype/Link/Rect[0 0 9 9]>>",
    "<</Subtype/Widget/Parent 12 0 R/Rect[0 50 90 70]>>",
    "<</FT/Tx/T(group)/V(all)/Kids[11 0 R 13 0 R]>>",
    "<</T(part)/Parent 12 0 R/Kids[16 0 R]>>",
    "<</Subtype/Widget/FT/Tx/T(sum)/Rect[0 0 90 20]"
    "/AA<</C<</S/JavaScript/JS(AFSimple_Calculate\\(\"SUM\",[\"a\",\"b\"]\\);)>>>>>>",
    "<</Subtype/Widget/FT/Tx/T(a)/V(1)/Rect[0 0 90 20]/MK 17 0 R>>",
    "<</Subtype/Widget/Parent 13 0 R/Rect[0 50 90 70]>>",
    "<</BC[1 0 0]>>"};

// The parameter tells whether the fields of the open document are listed after each change.
// Without that, what is known has to last through the whole row.
class KnownForm : public testing::TestWithParam<bool> {};

// A form is read anew only where it has changed. So every change is also made to the same document
// opened anew: both have to answer alike, and as the result does when that is opened.
TEST_P(KnownForm, IsFilledLikeOneThatWasJustOpened) {
    const TempFolder folder;
    const std::string pdf = folder / "a.pdf";
    write_file(pdf, build_pdf(entangled_form));
    CommandCaller program;
    const std::string id = program.open(pdf);
    // Saves the open document as it stands and answers the id of the result, opened. The open
    // document goes on under its old id.
    const auto reopened = [&] {
        const std::string out = folder / "out.pdf";
        EXPECT_EQ(program.text("save_document", {{"documentId", id}, {"outputPath", out}}), "null");
        output_of("qpdf", {"--check", out});
        return program.open(out);
    };
    const auto fields = [&](const std::string& document) {
        return program.json("list_form_fields", {{"documentId", document}});
    };

    const json place = {{"x", 0.5}, {"y", 0.5}, {"width", 0.2}, {"height", 0.1}};
    const auto value = [](const char* command, int page, int widget, const char* text) {
        return std::pair<std::string, json>{command,
                                            {{"page", page},
                                             {"annotIndex", widget},
                                             {"patch", {{"kind", "text"}, {"value", text}}}}};
    };
    const auto comment = [](json operation) {
        return std::pair<std::string, json>{"mutate_comments", {{"op", std::move(operation)}}};
    };
    const json note = {{"kind", "addNote"}, {"page", 2},     {"x", 0.5},
                       {"y", 0.5},          {"text", "new"}, {"author", "A"}};
    // Once this annotation is gone, widget (b) moves from index 1 to 0, which is why later changes
    // of it name 0.
    const json first_comment = {{"kind", "delete"}, {"page", 0}, {"annotIndex", 0}};
    const json all_red = {{"borderColor", {1, 0, 0}}, {"tooltip", "here"}, {"maxLen", 9}};
    // Page 0 starts with a comment, (b), a link and the widget of (group); page 1 has (sum) and
    // the widget of (part), page 2 has (a). Renaming (b) to (c) takes away one of the names that
    // (sum) adds up. After the pages have moved, (0, 0) is (a), which came from page 2.
    const std::vector<std::pair<std::string, json>> changes = {
        value("commit_and_recompute", 2, 0, "5"),
        value("set_form_field_value", 0, 3, "above"),
        value("commit_and_recompute", 0, 3, "above the other"),
        comment(note),
        comment({{"kind", "edit"}, {"page", 0}, {"annotIndex", 0}, {"text", "other"}}),
        value("commit_and_recompute", 0, 1, "7"),
        comment(first_comment),
        value("commit_and_recompute", 0, 0, "8"),
        {"undo", {}},
        value("commit_and_recompute", 0, 0, "9"),
        {"update_form_field", {{"page", 2}, {"annotIndex", 0}, {"props", all_red}}},
        value("set_form_field_value", 1, 1, "below"),
        {"update_form_field", {{"page", 0}, {"annotIndex", 0}, {"props", {{"name", "c"}}}}},
        value("commit_and_recompute", 2, 0, "6"),
        {"move_form_field", {{"page", 1}, {"annotIndex", 0}, {"rect", place}}},
        {"add_link", {{"page", 1}, {"rect", place}, {"url", "https://example.org"}}},
        {"create_form_field",
         {{"page", 2}, {"kind", "text"}, {"rect", place}, {"opts", json::object()}}},
        value("commit_and_recompute", 0, 0, "3"),
        {"set_form_scripts_enabled", {{"enabled", true}}},
        {"rotate_pages", {{"indices", {1}}, {"delta", 90}}},
        value("commit_and_recompute", 2, 0, "4"),
        {"delete_form_field", {{"page", 0}, {"annotIndex", 0}}},
        {"move_pages", {{"newOrder", {2, 0, 1}}}},
        value("commit_and_recompute", 0, 0, "1"),
        {"reset_form_fields", {}},
        value("commit_and_recompute", 0, 0, "2"),
    };
    json undo_bytes;
    for (auto [command, arguments] : changes) {
        SCOPED_TRACE(command + arguments.dump());
        // The step before set (b) to 8, so this brings back 7. The arguments are null here and
        // become an object with their first key.
        if (command == "undo") {
            command = "restore_document_from_bytes";
            arguments["bytes"] = undo_bytes;
        }
        // Has to come before the change to the open document, as the copy must start from the same
        // state.
        const std::string other = reopened();
        arguments["documentId"] = other;
        const std::string answer_there = program.text(command, arguments);
        // An error is no JSON, so the test stops before it would be parsed.
        ASSERT_FALSE(answer_there.starts_with("error")) << answer_there;
        json expected = json::parse(answer_there);
        arguments["documentId"] = id;
        json answer = program.json(command, arguments);
        // Has to stand before the next line: it also drops the snapshot of a comment change, so
        // undo_bytes stays that of the last other change.
        if (command == "mutate_comments") answer = expected = json::object();  // about comments
        if (answer.contains("undoSnapshot")) undo_bytes = answer["undoSnapshot"];
        for (const char* part : {"affectedPages", "summary", "notCalculated"})
            EXPECT_EQ(answer.value(part, json()), expected.value(part, json())) << part;
        const json result = fields(reopened());
        // An answer without a summary passes, as the default is the expected list itself.
        EXPECT_EQ(answer.value("summary", result), result);
        EXPECT_EQ(GetParam() ? fields(id) : result, result);
    }
    // In the row without listings, this is the first time the test asks for the fields of the open
    // document.
    EXPECT_EQ(fields(id), fields(reopened()));
}

INSTANTIATE_TEST_SUITE_P(Changes, KnownForm, testing::Bool(), [](const auto& lists) {
    return lists.param ? "ListedAfterEach" : "InARow";
});

}  // namespace
}  // namespace orvan::commands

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
    const auto value = [](int page, int widget, const char* text) {
        return json{
            {"page", page}, {"annotIndex", widget}, {"patch", {{"kind", "text"}, {"value", text}}}};
    };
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
        const json known = facts(id);
        const json answer = program.json(command, arguments);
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

}  // namespace
}  // namespace orvan::commands

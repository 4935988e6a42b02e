/*
 * Checks which pages are reported as changed when two documents of the same structure differ in a
 * font or a picture. A helper builds three pages that share resources, and the table changes one
 * part at a time against a common starting document.
 */
#include <gtest/gtest.h>

#include "redact/proof/proof.h"
#include "support/pdf_builder.h"

namespace orvan::redact {
namespace {

// Pages 0 and 2 use font 7, whose font file is object 10. Page 1 reaches font 11 through the
// resources of form 8, and page 2 also names picture 9. All three share content stream 6.
pdfobj::Document document_with(const std::string& first_font, const std::string& second_font,
                               const std::string& picture) {
    const auto page = [](const std::string& resources) {
        return "<</Type/Page/Parent 2 0 R/Contents 6 0 R/Resources<<" + resources + ">>>>";
    };
    return pdfobj::Document::open(share(
        build_pdf({"<</Type/Catalog/Pages 2 0 R>>",
                   "<</Type/Pages/Kids[3 0 R 4 0 R 5 0 R]/Count 3>>", page("/Font<</F 7 0 R>>"),
                   page("/XObject<</X 8 0 R>>"), page("/Font<</F 7 0 R>>/XObject<</P 9 0 R>>"),
                   stream_object("/X Do"), "<</Type/Font/FontDescriptor<</FontFile 10 0 R>>>>",
                   stream_object("", "/Subtype/Form/Resources<</Font<</F 11 0 R>>>>"),
                   stream_object(picture, "/Subtype/Image"), stream_object(first_font),
                   "<</Type/Font/BaseFont/" + second_font + ">>"})));
}

// Other pages are not read again to prove that they have kept their letters.
TEST(PagesWithChanges, AreThoseThatDrawWithWhatChanged) {
    // A capital letter is a changed part: "A" alters the shared font file, hence pages 0 and 2.
    const struct {
        const char *first_font, *second_font, *picture;
        std::vector<std::size_t> pages;
    } cases[] = {{"a", "b", "c", {}},
                 {"A", "b", "c", {0, 2}},
                 {"a", "B", "c", {1}},
                 {"a", "b", "C", {}}};  // there are no letters in pictures
    const pdfobj::Document before = document_with("a", "b", "c");
    for (const auto& [first_font, second_font, picture, pages] : cases) {
        const pdfobj::Document after = document_with(first_font, second_font, picture);
        EXPECT_EQ(pages_with_changes(before, after), pages) << first_font << second_font << picture;
    }
}

}  // namespace
}  // namespace orvan::redact

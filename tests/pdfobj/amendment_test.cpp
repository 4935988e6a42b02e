/*
 * Checks that changes to a PDF are appended to it and leave its old bytes alone. An Amendment is
 * begun on the bytes of a file, its objects are changed through QPDF, and finish() returns the
 * longer file or nothing. The qpdf program then reads the result independently. Further tests
 * cover changes to the page tree, running into object numbers that are already referred to, and
 * files that cannot be amended.
 */
#include "pdfobj/amendment.h"

#include <gtest/gtest.h>

#include <nlohmann/json.hpp>

#include "pdfobj/full_writer.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/structure/object_set.h"
#include "support/pdf_builder.h"
#include "support/pdf_reading.h"

namespace orvan::pdfobj {
namespace {

// The position in the list is the object number, which the tests rely on: 3 and 4 are the pages, 5
// is the content of the first page, 6 the annotation of the second.
const std::vector<std::string> two_pages = {
    "<</Type/Catalog/Pages 2 0 R>>",
    "<</Type/Pages/Kids[3 0 R 4 0 R]/Count 2/MediaBox[0 0 600 800]>>",
    "<</Type/Page/Parent 2 0 R/Contents 5 0 R>>",
    "<</Type/Page/Parent 2 0 R/Annots[6 0 R]>>",
    "<</Length 3>>stream\nq Q\nendstream",
    "<</Type/Annot/Subtype/Text/Rect[0 0 9 9]>>"};

// The file's objects as qpdf reads them.
nlohmann::json objects_of(const Bytes& bytes) {
    const TempFolder folder;
    const std::string path = folder / "a.pdf";
    write_file(path, bytes);
    output_of("qpdf", {"--check", path});
    // The second entry under "qpdf" maps keys such as "obj:4 0 R" to the objects; the first one
    // describes the file.
    return nlohmann::json::parse(
        output_of("qpdf", {"--json=2", "--json-key=qpdf", path}))["qpdf"][1];
}

class AmendmentOf : public testing::TestWithParam<bool> {
  protected:
    SharedBytes file() const {
        const Bytes plain = build_pdf(two_pages);
        if (!GetParam()) return share(plain);
        // Rewriting has to keep the object numbers, because the test looks for objects 3, 4 and 6
        // in both kinds of file.
        return share(write_document(Document::open(share(plain)), {.object_streams = true}));
    }
};

TEST_P(AmendmentOf, WritesWhatHasChangedAndNothingElse) {
    const SharedBytes original = file();
    SharedBytes bytes = original;
    // Each round amends the result of the one before, so that the last file carries three updates
    // on top of each other.
    for (int round = 1; round <= 3; ++round) {
        std::optional<Amendment> amendment = Amendment::begin(bytes);
        ASSERT_TRUE(amendment);
        const Document& objects = amendment->objects();
        QPDFObjectHandle page = page_at(objects, 1);
        page.getKey("/Annots").appendItem(
            objects.qpdf().makeIndirectObject(QPDFObjectHandle::parse("<</Subtype/Link>>")));
        // The array of page 4 keeps its reference to the erased object. That is why four entries
        // are expected at the end, one old and three new, while object 6 itself reads as null.
        if (round == 2) erase_objects(objects, {{6, 0}});
        std::optional<Bytes> amended = amendment->finish();
        ASSERT_TRUE(amended);
        EXPECT_TRUE(amendment->keeps_trees());
        EXPECT_TRUE(is_amended(*amended));
        // What lies beyond the previous length is the update of this round.
        const std::string added(as_text(*amended).substr(bytes->size()));
        EXPECT_NE(added.find("4 0 obj"), std::string::npos);
        // The line break in front keeps a number such as 13 from passing for object 3.
        EXPECT_EQ(added.find("\n3 0 obj"), std::string::npos) << added;
        bytes = share(std::move(*amended));
    }
    EXPECT_TRUE(std::equal(original->begin(), original->end(), bytes->begin()));

    const nlohmann::json before = objects_of(*original);
    const nlohmann::json after = objects_of(*bytes);
    EXPECT_EQ(after["obj:4 0 R"]["value"]["/Annots"].size(), 4u);
    EXPECT_TRUE(after["obj:6 0 R"]["value"].is_null());
    for (const char* same : {"obj:1 0 R", "obj:2 0 R", "obj:3 0 R", "obj:5 0 R"})
        EXPECT_EQ(after[same], before[same]) << same;
}

INSTANTIATE_TEST_SUITE_P(Files, AmendmentOf, testing::Bool(), [](const auto& packed) {
    return packed.param ? "WithObjectStreams" : "WithATable";
});

TEST(Amendment, TellsWhenPagesMayHaveMoved) {
    std::optional<Amendment> amendment = Amendment::begin(share(build_pdf(two_pages)));
    // Taking a page out changes the page tree. The amendment still succeeds, but keeps_trees() has
    // to turn false, unlike after the new annotations above.
    amendment->objects().catalog().getKey("/Pages").getKey("/Kids").eraseItem(0);
    ASSERT_TRUE(amendment->finish());
    EXPECT_FALSE(amendment->keeps_trees());
}

// What is missing would come back as something else.
TEST(Amendment, GivesUpBeforeItNeedsANumberThatIsReferredTo) {
    std::vector<std::string> objects = two_pages;
    const std::string gap = '(' + std::string(2000, ' ') + ')';  // so that nobody comes by it
    // These become objects 7 to 9. Object 8 refers to number 2000, which does not exist, and
    // nothing else in the file leads to object 8.
    objects.insert(objects.end(), {gap, "[2000 0 R]", gap});
    SharedBytes bytes = share(build_pdf(objects));
    // The first 1200 new objects stay below number 2000. The next 1200 would go past it, and an
    // object given that number would become the target of the old reference, so finish() has to
    // return nothing.
    for (const bool is_first : {true, false}) {
        std::optional<Amendment> amendment = Amendment::begin(bytes);
        const Document& document = amendment->objects();
        QPDFObjectHandle notes = QPDFObjectHandle::newArray();
        for (int i = 0; i < 1200; ++i)
            notes.appendItem(document.qpdf().makeIndirectObject(QPDFObjectHandle::newInteger(i)));
        document.catalog().replaceKey("/Notes", notes);
        std::optional<Bytes> amended = amendment->finish();
        ASSERT_EQ(amended.has_value(), is_first);
        if (amended) bytes = share(std::move(*amended));
    }
}

TEST(Amendment, RefusesWhatNeedsRepairs) {
    Bytes file = build_pdf(two_pages);
    const std::string table = "xref\n";
    *std::search(file.begin(), file.end(), table.begin(), table.end()) = 'y';
    EXPECT_FALSE(Amendment::begin(share(file)));
}

}  // namespace
}  // namespace orvan::pdfobj

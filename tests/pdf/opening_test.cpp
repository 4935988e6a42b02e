/*
 * Opens small PDFs that are built in memory through an Engine and checks what comes of it: page
 * counts and sizes, the error for files that are refused, and the repairs that show in the opened
 * document. Tests that look further load the file under a key and then send a request with the
 * same key, whose callback gets the opened document, so the load has to come first. open_text
 * turns success and failure alike into one string that can be compared.
 */
#include "pdf/handlers/opening.h"

#include <gtest/gtest.h>

#include "base/deflate.h"
#include "pages/page_geometry.h"
#include "pdf/form_tree.h"
#include "pdf/handlers/rendering.h"
#include "pdfobj/full_writer.h"
#include "pdfobj/page_tree.h"
#include "samples.h"

namespace orvan::pdf {
namespace {

// An AppError becomes its debug text; any other exception passes through and fails the test. The
// engine lives for this one call, so no call can profit from a password or document of an earlier
// one.
std::string open_text(const SharedBytes& file, const std::optional<std::string>& password = {}) {
    Engine engine;
    try {
        const LoadedDocument document = engine_load_document(engine, "a", file, password);
        return std::to_string(document.pages.size()) + " pages";
    } catch (const AppError& error) {
        return error.debug_text();
    }
}

TEST(Opening, AsksForTheRightPassword) {
    const SharedBytes file = protected_pdf();
    EXPECT_EQ(open_text(file), "PasswordRequired");
    // No password and an empty one are told apart: with nothing given the answer is a question,
    // while an empty string counts as a wrong try.
    EXPECT_EQ(open_text(file, ""), "InvalidPassword");
    EXPECT_EQ(open_text(file, "sesame"), "InvalidPassword");
    EXPECT_EQ(open_text(file, "open sesame"), "1 pages");
    EXPECT_EQ(open_text(file, "owner"), "1 pages");
}

TEST(Opening, RefusesWhatIsNoPdf) {
    EXPECT_EQ(open_text(share({})), "InvalidPdf");
    EXPECT_EQ(open_text(share(to_bytes("GIF89a"))), "InvalidPdf");
}

TEST(Opening, RepairsWhatPdfiumCannotRead) {
    const Bytes whole = text_pdf({"one", "two"});
    const std::string_view text = as_text(whole);
    // Cuts off the cross-reference table and all behind it, so the pages have to be found from the
    // objects alone. The 0 after the line break keeps rfind from stopping at startxref, which an
    // offset follows.
    EXPECT_EQ(open_text(share(to_bytes(text.substr(0, text.rfind("xref\n0"))))), "2 pages")
        << "the end is missing";
}

// Other viewers show no text without a font.
TEST(Opening, GivesTextAFontWhereItsOwnIsGone) {
    std::string file(as_text(build_pdf(
        {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R 4 0 R]/Count 2>>",
         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 99 99]/Contents 5 0 R"
         "/Resources<</Font<</F1 7 0 R/F2 8 0 R>>/XObject<</X 6 0 R>>>>>>",
         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 99 99]/Contents 5 0 R/Resources 9 0 R>>",
         stream_object("BT /F1 9 Tf (one) Tj /F2 9 Tf (two) Tj ET /X Do"),
         stream_object("BT /F3 9 Tf (three) Tj ET",
                       "/Subtype/Form/BBox[0 0 9 9]/Resources<</Font<</F3 8 0 R>>>>"),
         "<</Type/Font/Subtype/Type1/BaseFont/Courier>>",
         "<</Type/Font/Subtype/Type1/BaseFont/Times-Roman>>", "<</Font<</F1 7 0 R>>>>"})));
    // Objects 8 (Times-Roman) and 9 (the resources of page two) come last, so this cut loses both,
    // along with the table that lists the objects. The references to them stay in the pages and
    // the form.
    file.resize(file.find("8 0 obj"));
    Engine engine;
    engine_load_document(engine, "a", share(to_bytes(file)), {});
    engine.request(RequestKind::RenderPage, "a", [](EngineDocument& document) {
        // Opens the bytes of the document that the engine holds, not the input, so the checks see
        // the file after its repair.
        const auto saved = pdfobj::Document::open(document.pdfium().bytes());
        const auto font_in = [](QPDFObjectHandle holder, const char* name) {
            return holder.getKey("/Resources").getKey("/Font").getKey(name).getKey("/BaseFont");
        };
        auto pages = pdfobj::read_pages(saved);
        EXPECT_EQ(font_in(pages.at(0), "/F1").getName(), "/Courier") << "was not lost";
        EXPECT_EQ(font_in(pages.at(0), "/F2").getName(), "/Helvetica");
        // Its /F1 meant Courier, which is still in the file, but object 9 that said so is gone, so
        // nothing is left to tell which font it was.
        EXPECT_EQ(font_in(pages.at(1), "/F1").getName(), "/Helvetica") << "with its whole list";
        // A form has resources of its own, so the repair has to go down into /XObject and not stop
        // at the page.
        QPDFObjectHandle form = pages.at(0).getKey("/Resources").getKey("/XObject").getKey("/X");
        EXPECT_EQ(font_in(form.getDict(), "/F3").getName(), "/Helvetica");
    });
}

TEST(Opening, PageSizesFollowRotationAndInheritance) {
    Engine engine;
    const SharedBytes file = share(build_pdf(
        {"<</Type/Catalog/Pages 2 0 R>>",
         "<</Type/Pages/Kids[3 0 R 4 0 R 5 0 R]/Count 3/MediaBox[10 20 605.28 300]/Rotate 90>>",
         "<</Type/Page/Parent 2 0 R>>", "<</Type/Page/Parent 2 0 R/Rotate 0>>",
         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 0 0]/CropBox[0 0 50 60]/Rotate 0>>"}));
    const std::vector<PageSize> pages = engine_load_document(engine, "a", file, {}).pages;
    ASSERT_EQ(pages.size(), 3U);
    // Page one inherits both its box and its turn: 605.28 - 10 = 595.28 wide and 300 - 20 = 280
    // high, which the turn by 90 swaps. Page two sets /Rotate 0 and so keeps 595.28 as its width.
    EXPECT_FLOAT_EQ(pages[0].width, 280);
    EXPECT_FLOAT_EQ(pages[0].height, 595.28F);
    EXPECT_FLOAT_EQ(pages[1].width, 595.28F);

    // They are what loading each page gives.
    engine.request(RequestKind::RenderPage, "a", [&](EngineDocument& document) {
        // This covers page three as well, whose media box is empty and for which no figures are
        // given above. The comparison is exact, without the tolerance of the float checks.
        for (std::size_t i = 0; i < pages.size(); ++i) {
            const Page page = document.pdfium().load_page(i);
            EXPECT_EQ(pages[i].width, FPDF_GetPageWidthF(page.get()));
            EXPECT_EQ(pages[i].height, FPDF_GetPageHeightF(page.get()));
        }
    });
}

// Draws page one and counts the pixels with full red and no green; blue is not looked at. A row is
// found by the stride, since it may take more bytes than its three for each pixel.
int red_pixels(const SharedBytes& file) {
    Engine engine;
    engine_load_document(engine, "a", file, {});
    const PngCanvas page = engine.request(
        RequestKind::RenderPage, "a",
        [](EngineDocument& document) { return render_page(document.pdfium(), 0, 1); });
    int count = 0;
    for (std::uint32_t y = 0; y < page.height(); ++y) {
        const std::uint8_t* row = page.view().pixels + y * page.stride();
        for (std::uint32_t x = 0; x < page.width(); ++x)
            count += row[3 * x] == 255 && row[3 * x + 1] == 0 ? 1 : 0;
    }
    return count;
}

TEST(Opening, FieldsAreDrawn) {
    // The field fills 180 by 80 pixels, 14,400 in all, so one that is missing, cut or moved partly
    // off the page changes the count.
    EXPECT_EQ(red_pixels(form_pdf("4 0 R")), 180 * 80);
}

TEST(Opening, FieldsOfAProtectedFileAreDrawn) {
    const auto protection = pdfobj::Protection::create("secret", "", {});
    // The protection is handed over by its address and must live until the file is written.
    const SharedBytes file = share(pdfobj::write_document(pdfobj::Document::open(form_pdf("4 0 R")),
                                                          {.protection = &protection}));
    Engine engine;
    EXPECT_TRUE(engine.request_table(
        [&](DocumentTable&) { return PdfiumDocument::load(file, "secret").has_drawable_form(); }));
}

// Two fields that are each other's children, twice: a walk to depth n makes 2^n steps.
TEST(Opening, AFieldTreeWithoutEndDoesNotHoldUpDrawing) {
    const SharedBytes file =
        form_pdf("6 0 R", {"<</T(a)/Kids[7 0 R 7 0 R]>>", "<</T(b)/Kids[6 0 R 6 0 R 4 0 R]>>"});
    EXPECT_TRUE(fields_multiply(file));
    // A field that is merely listed twice doubles the work once and leads nowhere further, so it
    // must not count as multiplying.
    EXPECT_FALSE(fields_multiply(form_pdf("4 0 R 4 0 R")));
    EXPECT_FALSE(fields_multiply(signed_pdf()));
    red_pixels(file);  // comes back
}

// Its streams are garbage without the right certificate, and must not be saved as such.
TEST(Opening, RefusesEncryptionThatIsNotByPassword) {
    const auto opened_with = [](const std::string& filter) {
        return open_text(
            share(build_pdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Kids[3 0 R]/Count 1>>",
                             "<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]>>"},
                            "/Encrypt<</Filter/" + filter + "/V 2>>")));
    };
    // A certificate filter gets a sentence that can be shown to a person; a filter that nobody
    // knows makes the file invalid.
    EXPECT_EQ(opened_with("Adobe.PubSec"),
              R"(Msg("This PDF opens only with the certificate of a person it was made for."))");
    EXPECT_EQ(opened_with("Unknown"), "InvalidPdf");
}

// Viewers show what is there.
TEST(Opening, CountsThePagesThatThereAre) {
    Engine engine;
    const Bytes file =
        build_pdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 3>>",
                   "<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]>>"});
    // /Count claims three pages and /Kids holds one. Both the answer of the load and PDFium's own
    // count have to follow the kids, or later page numbers would point to nothing.
    EXPECT_EQ(engine_load_document(engine, "a", share(file), {}).pages.size(), 1U);
    engine.request(RequestKind::RenderPage, "a",
                   [](EngineDocument& document) { EXPECT_EQ(document.pdfium().page_count(), 1); });
}

// A branch that holds itself must not keep the page beside it from being changed.
TEST(Opening, CutsLoopsInThePageTree) {
    Engine engine;
    const Bytes file =
        build_pdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R 4 0 R]/Count 3>>",
                   "<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]>>",
                   "<</Type/Pages/Parent 2 0 R/Kids[4 0 R]/Count 2>>"});
    // Object 4 names itself as its one kid, so following it yields no page and object 3 is all
    // that is left. Rotating page 0 then shows that the tree can still be edited.
    EXPECT_EQ(engine_load_document(engine, "a", share(file), {}).pages.size(), 1U);
    engine.request(RequestKind::ArrangePages, "a", [](EngineDocument& document) {
        pages::rotate_pages(document, {0}, 90);
        EXPECT_EQ(document.pdfium().page_count(), 1);
    });
}

// Deeper than PDFium follows, and than any recursion could.
TEST(Opening, ShowsThePagesOfAnyTree) {
    constexpr int depth = 20'000;
    std::vector<std::string> objects = {"<</Type/Catalog/Pages 2 0 R>>",
                                        "<</Type/Pages/Count 1/Kids[3 0 R]/MediaBox[0 0 70 80]>>"};
    for (int node = 3; node < depth; ++node) {
        objects.push_back("<</Type/Pages/Count 1/Parent " + std::to_string(node - 1) +
                          " 0 R/Kids[" + std::to_string(node + 1) + " 0 R]>>");
    }
    // Objects 3 to 19,999 each hold the next one, and object 20,000 is the page. Its media box
    // stands in object 2, 19,998 steps up, so inherited values have to be found at that depth too.
    objects.push_back("<</Type/Page/Parent " + std::to_string(depth - 1) + " 0 R>>");
    Engine engine;
    const auto pages = engine_load_document(engine, "a", share(build_pdf(objects)), {}).pages;
    ASSERT_EQ(pages.size(), 1U);
    EXPECT_EQ(pages[0].height, 80);
}

TEST(Opening, RefusesAFileThatHasNoneOfItsPages) {
    const std::string catalog = "<</Type/Catalog/Pages 2 0 R>>";
    // An empty tree is a valid file with no pages. A tree that names kids, none of which exists,
    // is refused, because showing it as empty would hide the loss.
    EXPECT_EQ(open_text(share(build_pdf({catalog, "<</Type/Pages/Count 0/Kids[]>>"}))), "0 pages");
    EXPECT_EQ(open_text(share(build_pdf({catalog, "<</Type/Pages/Count 2/Kids[9 0 R]>>"}))),
              "InvalidPdf");
}

// PDFium unpacks and parses the metadata of every file that it opens: gigabytes, here.
TEST(Opening, EndsWithoutHarmWhereAFileUnfoldsWithoutEnd) {
    // The tags come to 4.5 million bytes and nest 1.5 million deep, as none of them is closed,
    // while the packed stream in the file is a small part of that.
    std::string metadata;
    for (int i = 0; i < 1'500'000; ++i)
        metadata += "<a>";
    const std::string packed(as_text(deflate(as_bytes(metadata))));
    Engine engine;
    EXPECT_THROW(engine_load_document(
                     engine, "a",
                     share(build_pdf({"<</Type/Catalog/Pages 2 0 R/Metadata 4 0 R>>",
                                      "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                                      "<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]>>",
                                      stream_object(packed, "/Type/Metadata/Filter/FlateDecode")})),
                     {}),
                 AppError);
    // The same engine has to open another document afterwards, so the failed load may not leave it
    // unusable.
    engine_load_document(engine, "b", share(text_pdf({"the engine lives on"})), {});
}

}  // namespace
}  // namespace orvan::pdf

/*
 * Builds small PDFs whose text is hidden by layers or cut by clipping paths, and checks that
 * inspect_page_text reports what a viewer shows. For layers the page is also rendered with PDFium,
 * so that drawing and reading are held to the same expectation. Reading with CharBoxes::Ink has to
 * return the hidden text as well. The last test feeds clipped cells to the table detection. PDFium
 * has to be bound before the tests here load a document with it.
 */
#include "pdf/unseen_texts.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "pdf/text/page_inspection.h"
#include "pdf/text/search/line_rects.h"
#include "samples.h"
#include "support/page_of_words.h"

namespace orvan::pdf {
namespace {

// Renders the first page at one pixel per point onto white and looks for a dark byte, which only
// the black text can leave. The bitmap draws straight into the vector, so the vector is declared
// first and outlives it. The stride is 4 bytes for each of the 99 pixels.
bool is_drawn(const PdfiumDocument& document) {
    constexpr int side = 99;
    Bytes pixels(std::size_t{4} * side * side, 0xFF);
    const Bitmap bitmap(FPDFBitmap_CreateEx(side, side, FPDFBitmap_BGRA, pixels.data(), 4 * side));
    FPDF_RenderPageBitmap(bitmap.get(), document.load_page(0).get(), 0, 0, side, side, 0, 0);
    return std::ranges::any_of(pixels, [](std::uint8_t shade) { return shade < 0x80; });
}

// People copy and search what they see.
TEST(UnseenTexts, WhatIsDrawnIsRead) {
    ASSERT_TRUE(bind_pdfium());
    struct Case {
        std::string name, layer;
        bool is_seen;
    };
    // Group 5 is on and group 6 is listed under /OFF. Group 7 is listed there too, but its intent
    // is Design and not View, so it hides nothing. Group 8 is not listed and hides through its own
    // usage entry. Without /P a membership dictionary shows its content when any of its groups is
    // on, so 5 and 6 together are seen by default and hidden under /AllOn.
    for (const Case& test : {
             Case{"one that is on", "5 0 R", true},
             Case{"one that is off", "6 0 R", false},
             Case{"one for programs only", "7 0 R", true},
             Case{"one that hides itself", "8 0 R", false},
             Case{"any on", "<</Type/OCMD/OCGs[5 0 R 6 0 R]>>", true},
             Case{"all on", "<</Type/OCMD/OCGs[5 0 R 6 0 R]/P/AllOn>>", false},
             Case{"any off", "<</Type/OCMD/OCGs[5 0 R 6 0 R]/P/AnyOff>>", true},
             Case{"all off", "<</Type/OCMD/OCGs[5 0 R 6 0 R]/P/AllOff>>", false},
             Case{"not on", "<</Type/OCMD/VE[/Not 5 0 R]>>", false},
             Case{"not both", "<</Type/OCMD/VE[/Not[/And 5 0 R 6 0 R]]>>", true},
             Case{"either", "<</Type/OCMD/VE[/Or 6 0 R 5 0 R]>>", true},
         }) {
        const std::string resources = "/Resources<</Font<</F 9 0 R>>/Properties<</L " + test.layer +
                                      ">>/XObject<</X 10 0 R>>>>";
        // The layer is applied in three ways: around the text itself, around the call of a form,
        // and through the /OC entry of the form.
        for (const std::string content :
             {"/OC /L BDC BT /F 20 Tf 9 9 Td (750) Tj ET EMC", "/OC /L BDC /X Do EMC", "/X Do"}) {
            const bool is_in_form = content == "/X Do";
            // Objects are numbered from 1 in the order of this list: 5 to 8 are the groups, 9 is
            // the font, 10 the form. The form begins with two EMC that close nothing of its own;
            // they must not end the layer which the page has opened around "/X Do", or hidden text
            // would count as seen.
            const auto document = PdfiumDocument::load(share(build_pdf({
                "<</Type/Catalog/Pages 2 0 R/OCProperties<</OCGs[5 0 R 6 0 R 7 0 R 8 0 R]"
                "/D<</OFF[6 0 R 7 0 R]>>>>>>",
                "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 99 99]>>",
                "<</Type/Page/Parent 2 0 R/Contents 4 0 R" + resources + ">>",
                stream_object(content),
                "<</Type/OCG/Name(a)>>",
                "<</Type/OCG/Name(a)>>",
                "<</Type/OCG/Name(a)/Intent/Design>>",
                "<</Type/OCG/Name(a)/Usage<</View<</ViewState/OFF>>>>>>",
                "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>",
                stream_object("EMC EMC BT /F 20 Tf 9 9 Td (750) Tj ET",
                              "/Type/XObject/Subtype/Form/BBox[0 0 99 99]" + resources +
                                  (is_in_form ? "/OC " + test.layer : "")),
            })));
            // If this fails, the expectation itself disagrees with what PDFium draws, whatever the
            // reading returns.
            EXPECT_EQ(is_drawn(document), test.is_seen) << test.name << ": " << content;
            EXPECT_EQ(inspect_page_text(document, 0).size(), test.is_seen ? 1U : 0U)
                << test.name << ": " << content;
            // Who blacks out has to find them all.
            EXPECT_EQ(inspect_page_text(document, 0, TextReading::AsSaid, CharBoxes::Ink).size(),
                      1U);
        }
    }
}

// Each letter is 6 points wide; the first one begins at 10.
TEST(UnseenTexts, ClipsCutLettersOff) {
    ASSERT_TRUE(bind_pdfium());
    struct Case {
        std::string clips, seen;
    };
    // The letters span 10-16, 16-22, 22-28, 28-34, 34-40 and 40-46. A clip that ends at 33 leaves
    // 5 of the 6 points of "d", which still counts. Two clips are intersected: 0-40 and 21-91
    // leave 21-40, where "b" keeps a single point and is dropped, so "cde" remains. A negative
    // height describes the same kind of rectangle from its other edge.
    for (const Case& test : {
             Case{"", "abcdef"},
             Case{"10 50 36 5 re W n", "abcdef"},  // as high as the low letters
             Case{"0 0 28 99 re W n", "abc"},
             Case{"0 99 33 -99 re W n", "abcd"},
             Case{"0 0 40 99 re W n 21 0 70 99 re W n", "cde"},
             Case{"50 0 49 99 re W n", ""},
             Case{"0 70 99 29 re W n", ""},
         }) {
        const std::string drawn = "BT /F 10 Tf 10 50 Td (abcdef) Tj ET";
        const std::string resources =
            "/Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Courier>>>>"
            "/XObject<</X 5 0 R>>>>";
        // The same clips are tried on text of the page, on text inside a form, and on a page
        // turned by 90 degrees. The matrix comes first, so it turns clip and text alike: the point
        // (10, 50) lands on (49, 10).
        for (const std::string& content : {test.clips + " " + drawn, test.clips + " /X Do",
                                           "0 1 -1 0 99 0 cm " + test.clips + " " + drawn}) {
            const auto document = PdfiumDocument::load(share(build_pdf({
                "<</Type/Catalog/Pages 2 0 R>>",
                "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 99 99]>>",
                "<</Type/Page/Parent 2 0 R/Contents 4 0 R" + resources + ">>",
                stream_object(content),
                stream_object(drawn, "/Type/XObject/Subtype/Form/BBox[0 0 99 99]" + resources),
            })));
            // Collects the letters that still have a visible box. Letters cut off stay in the runs
            // without one, so the text of a block alone would not show what the clip did.
            const auto letters_with_place = [](const PageTextLayout& page) {
                std::string letters;
                for (const TextBlock& block : page) {
                    for (const TextCharacter& letter : build_character_table(block.runs))
                        if (visible_box(letter)) letters += static_cast<char>(letter.code);
                }
                return letters;
            };
            const PageTextLayout page = inspect_page_text(document, 0);
            EXPECT_EQ(letters_with_place(page), test.seen) << content;
            // An edit keeps the others.
            EXPECT_TRUE(page.empty() || text_of(page[0]) == "abcdef") << content;
            // Reading by ink gives all six letters a box, whatever the clip.
            EXPECT_EQ(letters_with_place(
                          inspect_page_text(document, 0, TextReading::AsSaid, CharBoxes::Ink)),
                      "abcdef")
                << content;
        }
    }
}

// Spreadsheets cut off what has no room in its column.
TEST(UnseenTexts, CellsEndWhereTheyAreCutOff) {
    // Clips to the rectangle of the cell and writes the text from its lower left corner, all
    // between q and Q so that the clip ends with the cell.
    const auto cell = [](int x, int y, int width, const std::string& text) {
        const std::string place = std::to_string(x) + " " + std::to_string(y);
        return "q " + place + " " + std::to_string(width) + " 10 re W n BT /F1 10 Tf " + place +
               " Td (" + text + ") Tj ET Q ";
    };
    std::string drawn =
        cell(50, 700, 60, "Name") + cell(120, 700, 40, "Sum") + cell(170, 700, 90, "Why");
    for (const int y : {686, 672, 658}) {
        // The 31 letters do not fit into 60 points; without the clip they would run into the
        // column that begins at 120 and blur the border between the two.
        drawn += cell(50, y, 60, "Material for the whole workshop") + cell(120, y, 40, "4500") +
                 cell(170, y, 90, "Paid");
    }
    const PageTextLayout page = read({}, drawn);
    ASSERT_EQ(page.size(), 12u);
    // The twelve blocks come row by row, three to a row. Block 7, for example, lies in row 2 and
    // column 1, counted from 0. Equal ends of a span mean that the cell covers one row or column.
    for (std::size_t i = 0; i < page.size(); ++i) {
        ASSERT_TRUE(page[i].place.in_table) << text_of(page[i]);
        EXPECT_EQ(page[i].place.in_table->rows,
                  (TableSpan{std::uint32_t(i / 3), std::uint32_t(i / 3)}));
        EXPECT_EQ(page[i].place.in_table->columns,
                  (TableSpan{std::uint32_t(i % 3), std::uint32_t(i % 3)}));
    }
}

}  // namespace
}  // namespace orvan::pdf

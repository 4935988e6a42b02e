#include "pdf/unseen_texts.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "pdf/text/page_inspection.h"
#include "samples.h"

namespace orvan::pdf {
namespace {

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
        for (const std::string content :
             {"/OC /L BDC BT /F 20 Tf 9 9 Td (750) Tj ET EMC", "/OC /L BDC /X Do EMC", "/X Do"}) {
            const bool is_in_form = content == "/X Do";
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
            EXPECT_EQ(is_drawn(document), test.is_seen) << test.name << ": " << content;
            EXPECT_EQ(inspect_page_text(document, 0).size(), test.is_seen ? 1U : 0U)
                << test.name << ": " << content;
            // Who blacks out has to find them all.
            EXPECT_EQ(inspect_page_text(document, 0, TextReading::AsSaid, CharBoxes::Ink).size(),
                      1U);
        }
    }
}

}  // namespace
}  // namespace orvan::pdf

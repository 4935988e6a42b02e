#pragma once

#include <string>

#include "support/pdf_builder.h"

namespace orvan {

// Four pages, "one" to "four", with everything in the document that leads to pages or belongs to
// them. What belongs to page two says "secret".
//
// Objects: 1 catalog, 2 page tree, 3 font, 4 to 7 pages, 8 to 11 their contents.
inline Bytes sample_book() {
    const auto page = [](int content, const std::string& entries) {
        return "<</Type/Page/Parent 2 0 R/Contents " + std::to_string(content) + " 0 R" + entries +
               ">>";
    };
    const auto content = [](const std::string& text) {
        return stream_object("BT /F1 24 Tf 72 100 Td (" + text + ") Tj ET");
    };
    const auto bookmark = [](const std::string& title, const std::string& entries) {
        return "<</Title(" + title + ")" + entries + ">>";
    };
    return build_pdf({
        "<</Type/Catalog/Pages 2 0 R/Outlines 12 0 R/OpenAction[5 0 R/Fit]"
        "/Names<</Dests<</Kids[18 0 R]>>>>/Dests<</old[7 0 R/Fit]/secret[5 0 R/Fit]>>"
        "/PageLabels<</Nums[0<</S/r>>2<</S/D>>]>>"
        "/AcroForm<</Fields[24 0 R 25 0 R 26 0 R]/CO[24 0 R]/XFA(secret)/DA(/F1 9 Tf)"
        "/DR<</Font<</F1 3 0 R>>>>>>/StructTreeRoot 29 0 R>>",
        "<</Type/Pages/Kids[4 0 R 5 0 R 6 0 R 7 0 R]/Count 4/MediaBox[0 0 400 200]"
        "/Resources<</Font<</F1 3 0 R>>>>>>",
        "<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding>>",
        page(8, "/Annots[19 0 R 20 0 R 21 0 R 22 0 R 27 0 R]"),
        page(9, "/Annots[23 0 R 24 0 R 28 0 R]/StructParents 0"),
        page(10, "/Rotate 90"),
        page(11, ""),
        content("one"),
        content("secret"),
        content("three"),
        content("four"),
        // 12: "Part" is closed and leads to page two, as does "secret".
        "<</First 13 0 R/Last 17 0 R/Count 3>>",
        bookmark("Start", "/Parent 12 0 R/Next 14 0 R/Dest[4 0 R/Fit]"),
        bookmark("Part",
                 "/Parent 12 0 R/Prev 13 0 R/Next 17 0 R/First 15 0 R/Last 16 0 R/Count -2"
                 "/A<</S/GoTo/D(secret place)>>"),
        bookmark("secret", "/Parent 14 0 R/Next 16 0 R/Dest/secret"),
        bookmark("Third", "/Parent 14 0 R/Prev 15 0 R/Dest(third)"),
        bookmark("End", "/Parent 12 0 R/Prev 14 0 R/Dest/old"),
        "<</Limits[(secret place)(third)]/Names[(secret place)[5 0 R/Fit]"
        "(third)<</D[6 0 R/XYZ 1 2 0]>>]>>",
        // 19: links of page one, to the pages two, three, three, four
        "<</Type/Annot/Subtype/Link/Rect[0 0 9 9]/A<</S/GoTo/D(secret place)>>>>",
        "<</Type/Annot/Subtype/Link/Rect[0 0 9 9]/Dest(third)>>",
        "<</Type/Annot/Subtype/Link/Rect[0 0 9 9]/A<</S/GoTo/D[6 0 R/Fit]>>>>",
        "<</Type/Annot/Subtype/Link/Rect[0 0 9 9]/Dest/old>>",
        "<</Type/Annot/Subtype/Text/Rect[0 0 9 9]/Contents(secret)/P 5 0 R>>",
        // 24: a field of page two, one without a page, and one of the pages one and two
        "<</Type/Annot/Subtype/Widget/FT/Tx/T(secret)/V(secret)/Rect[0 0 99 9]/F 2/P 5 0 R>>",
        "<</FT/Tx/T(group)/Kids[]>>",
        "<</FT/Btn/Ff 49152/T(choice)/V/a/Kids[27 0 R 28 0 R]>>",
        "<</Type/Annot/Subtype/Widget/Parent 26 0 R/AS/a/Rect[0 0 9 9]/P 4 0 R>>",
        "<</Type/Annot/Subtype/Widget/Parent 26 0 R/AS/Off/Rect[0 0 9 9]/P 5 0 R>>",
        // 29: a paragraph that goes on from page one to page two, and one of page two alone
        "<</Type/StructTreeRoot/K[30 0 R 31 0 R]/ParentTree<</Nums[0[30 0 R 31 0 R]]>>>>",
        "<</S/P/P 29 0 R/Pg 4 0 R/K[0<</Type/MCR/Pg 5 0 R/MCID 0>>]/ActualText(one secret)>>",
        "<</S/P/P 29 0 R/Pg 5 0 R/K 1/Alt(secret)>>",
    });
}

}  // namespace orvan

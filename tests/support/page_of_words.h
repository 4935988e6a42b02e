/*
 * Draws words at chosen places on a one-page PDF, has PDFium read the page back, and flattens the
 * resulting blocks into plain strings that a test can compare.
 */
#pragma once

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "pdf/text/page_inspection.h"
#include "support/pdf_builder.h"

namespace orvan {

// Where a word's baseline starts, in points from the bottom left of a 600 by 800 page. The text
// goes between parentheses unescaped.
struct Word {
    double x = 0;
    double y = 0;
    const char* text = "";
};

// How a page is read that has these words in Helvetica of 10 points. What is drawn may use its
// slanting letters as well: F2.
inline pdf::PageTextLayout read(const std::vector<Word>& words, const std::string& drawn = "") {
    std::string content = drawn + " BT /F1 10 Tf";
    for (const Word& word : words) {
        // Tm replaces the text matrix, so a word's place does not depend on the one before: x 10,
        // y 20 gives "1 0 0 1 10.000000 20.000000 Tm".
        content += " 1 0 0 1 " + std::to_string(word.x) + " " + std::to_string(word.y) + " Tm (" +
                   word.text + ") Tj";
    }
    const Bytes file = build_pdf(
        {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 600 800]/Contents 4 0 R/Resources<</Font<</F1<<"
         "/Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding>>/F2<<"
         "/Type/Font/Subtype/Type1/BaseFont/Helvetica-Oblique/Encoding/WinAnsiEncoding>>>>>>>>",
         stream_object(content + " ET")});
    // Static, so PDFium is bound once however often pages are read.
    static const bool is_bound = pdf::bind_pdfium();
    EXPECT_TRUE(is_bound);
    return pdf::inspect_page_text(pdf::PdfiumDocument::load(share(file)), 0);
}

inline std::string text_of(const pdf::TextBlock& block) {
    std::string text;
    for (const pdf::TextRun& run : block.runs)
        text += run.text;
    return text;
}

inline std::vector<std::string> texts_of(const pdf::PageTextLayout& layout) {
    std::vector<std::string> texts;
    for (const pdf::TextBlock& block : layout)
        texts.push_back(text_of(block));
    return texts;
}

}  // namespace orvan

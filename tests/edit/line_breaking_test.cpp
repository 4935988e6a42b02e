#include <gtest/gtest.h>

#include "edit/line_breaking.h"
#include "pdf/pdfium.h"
#include "support/pdf_builder.h"

namespace orvan::edit {
namespace {

NewLine line_of(const std::u32string& text) {
    NewLine line;
    line.pieces.push_back({.text = text});
    return line;
}

// The text with a stroke wherever a line may end.
std::u32string ends_of(const std::u32string& text) {
    std::u32string marked = text;
    std::size_t count = 0;
    for (const LineEnd& end : possible_ends(line_of(text)))
        marked.insert(end.letter + count++, 1, U'|');
    return marked;
}

TEST(LineBreaking, WordsStayWhole) {
    EXPECT_EQ(ends_of(U"one  well-known 1,180.00"), U"one  |well-|known |1,180.00");
    // Some languages set signs apart from their words.
    EXPECT_EQ(ends_of(U"dit : \u00AB Oui ! \u00BB pour 39,90 \u20AC ; $ 5"),
              U"dit : |\u00AB Oui ! \u00BB |pour |39,90 \u20AC ; |$ |5");
    // No blanks part the words, and no line begins with a full stop or ends with a bracket.
    EXPECT_EQ(ends_of(U"\u65E5\u672C\u3002\u300C\u8A9E"), U"\u65E5|\u672C\u3002|\u300C\u8A9E");
}

TEST(LineBreaking, LinesAreJoinedAsTheyAreRead) {
    const std::u32string cases[][3] = {{U"one", U"two", U"one two"},
                                       {U"one ", U"two", U"one two"},
                                       {U"well-", U"Known", U"well-Known"},
                                       {U"\u65E5\u672C", U"\u8A9E", U"\u65E5\u672C\u8A9E"}};
    ASSERT_TRUE(pdf::bind_pdfium());
    const SharedBytes file =
        share(build_pdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]>>"}));
    pdf::EngineDocument document(file, file, pdf::PdfiumDocument::load(file), {});
    NearbyWords words(document, 0);
    for (const auto& [first, second, whole] : cases) {
        NewLine line = line_of(first);
        join_lines(line, line_of(second), words);
        std::u32string text;
        for (const NewPiece& piece : line.pieces)
            text += piece.text;
        EXPECT_EQ(text, whole);
    }
}

}  // namespace
}  // namespace orvan::edit

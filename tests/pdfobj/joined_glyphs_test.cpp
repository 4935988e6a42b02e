#include "pdfobj/fonts/joined_glyphs.h"

#include <gtest/gtest.h>

namespace orvan::pdfobj {
namespace {

// As the letters of Carlito are measured in documents that browsers print.
TEST(JoinedGlyphs, AreToldByTheFontOfTheSameName) {
    const Rect serbian_be{0.037, -0.005, 0.486, 0.685};
    const Rect ligature{0.016, -0.006, 0.504, 0.701};
    EXPECT_EQ(text_of_joined_glyph("BAAAAA+Carlito", serbian_be), U"б");
    EXPECT_EQ(text_of_joined_glyph("BAAAAA+Carlito", ligature), U"ti");
    EXPECT_EQ(text_of_joined_glyph("BAAAAA+Carlito", {0.037, -0.005, 0.400, 0.685}), U"");
    EXPECT_EQ(text_of_joined_glyph("BAAAAA+Unheard", serbian_be), U"");
}

}  // namespace
}  // namespace orvan::pdfobj

/*
 * Checks that a request by family name, bold and italic finds a replacement font that keeps the
 * style asked for, and none for an unknown family.
 */
#include "pdfobj/fonts/system_fonts.h"

#include <gtest/gtest.h>

namespace orvan::pdfobj {
namespace {

TEST(SystemFonts, AReplacementIsOneThatWasMadeForIt) {
    const auto replacement = replacement_for("Calibri", true, false);
    ASSERT_TRUE(replacement);
    EXPECT_EQ(replacement->family, "Carlito");
    EXPECT_TRUE(replacement->is_bold);
    EXPECT_FALSE(replacement->is_italic);
    EXPECT_FALSE(replacement_for("Nobody's Hand", false, false));
}

}  // namespace
}  // namespace orvan::pdfobj

/*
 * Checks that seen_text drops invisible characters but keeps the non-joiner between Persian
 * letters.
 */
#include "base/unicode.h"

#include <gtest/gtest.h>

namespace orvan {
namespace {

TEST(Unicode, LeavesOutWhatNobodySees) {
    EXPECT_EQ(seen_text("Eve\u202E\u2066\u200B\u3164\nM\u00AD"), "Eve M");
    EXPECT_EQ(seen_text("می\u200Cخواهم"), "می\u200Cخواهم");
}

}  // namespace
}  // namespace orvan

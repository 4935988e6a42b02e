/*
 * Pins down two request kinds where changing a document and being refused on a signed one do not
 * go together.
 */
#include "pdf/request_kind.h"

#include <gtest/gtest.h>

namespace orvan::pdf {
namespace {

TEST(RequestKind, UndoWorksOnSignedDocumentsAndMarksAreNoChange) {
    EXPECT_TRUE(is_changing(RequestKind::RestoreDocumentFromBytes));
    EXPECT_FALSE(refuses_signed(RequestKind::RestoreDocumentFromBytes));
    EXPECT_FALSE(is_changing(RequestKind::MarkForRedaction));
    EXPECT_TRUE(refuses_signed(RequestKind::MarkForRedaction));
}

}  // namespace
}  // namespace orvan::pdf

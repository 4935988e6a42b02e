#include "pdf/request_kind.h"

#include <gtest/gtest.h>

namespace orvan::pdf {
namespace {

TEST(RequestKind, TableFollowsTheEnumeration) {
    EXPECT_EQ(name(RequestKind::LoadDocument), "LoadDocument");
    EXPECT_EQ(name(RequestKind::SetFormScriptsEnabled), "SetFormScriptsEnabled");
    int changing = 0;
    int refusing = 0;
    for (std::size_t i = 0; i < request_kind_count; ++i) {
        changing += is_changing(static_cast<RequestKind>(i)) ? 1 : 0;
        refusing += refuses_signed(static_cast<RequestKind>(i)) ? 1 : 0;
    }
    EXPECT_EQ(changing, 37);
    EXPECT_EQ(refusing, 42);
    // Undo works on signed documents.
    EXPECT_TRUE(is_changing(RequestKind::RestoreDocumentFromBytes));
    EXPECT_FALSE(refuses_signed(RequestKind::RestoreDocumentFromBytes));
}

}  // namespace
}  // namespace orvan::pdf

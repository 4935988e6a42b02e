/*
 * Sorts a reversed list by natural_key and expects the original order: capitals do not matter, and
 * numbers count by value, so "Page 2" precedes "page 010".
 */
#include "base/natural_order.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

namespace orvan {
namespace {

TEST(NaturalOrder, IsTheOneThatPeopleExpect) {
    const std::vector<std::string> expected{"caj",    "čaj",      "dan",      "page 1",
                                            "Page 2", "page 010", "page 10a", "page 11"};
    std::vector<std::string> names = expected;
    std::ranges::reverse(names);
    std::ranges::sort(names, {}, natural_key);
    EXPECT_EQ(names, expected);
}

}  // namespace
}  // namespace orvan

/*
 * Packs a list of structs and a number into one buffer, takes them back in the same order, then
 * expects errors from shortened or impossible input.
 */
#include "base/packed_values.h"

#include <gtest/gtest.h>

namespace orvan {

struct Hit {
    std::uint16_t page = 0;
    std::string word;
    std::vector<Rect> places;
    std::optional<std::vector<bool>> flags;
    bool operator==(const Hit&) const = default;
};

namespace {

TEST(PackedValues, ComeBackAsTheyWereAndNeverFromLess) {
    // The second entry has an empty text, an empty list and no flags, so absence must survive too.
    const std::vector<Hit> hits{{7, "\u0428", {{1, 2, 3, 4}, {5, 6, 7, 8.5}}, {{true, false}}},
                                {0, "", {}, std::nullopt}};
    Bytes packed;
    pack(packed, hits);
    pack(packed, -3);
    Unpacker values(packed);
    EXPECT_EQ(values.take<std::vector<Hit>>(), hits);
    EXPECT_EQ(values.take<int>(), -3);
    // These sizes all end inside the list; the number packed last is not needed to read it.
    for (std::size_t size = 0; size < packed.size() - sizeof(int); ++size) {
        EXPECT_THROW(Unpacker(ByteView(packed).first(size)).take<std::vector<Hit>>(),
                     std::runtime_error);
    }
    // A length that no memory holds.
    const Bytes endless(16, 0xFF);
    EXPECT_THROW(Unpacker(endless).take<std::string>(), std::runtime_error);
}

}  // namespace
}  // namespace orvan

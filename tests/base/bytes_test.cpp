/*
 * Takes texts of 0 to 4 bytes, which need no, two, one, no and two padding signs, through Base64;
 * missing padding and foreign signs throw.
 */
#include "base/bytes.h"

#include <gtest/gtest.h>

#include <stdexcept>

namespace orvan {
namespace {

TEST(Base64, EveryPaddingThereAndBack) {
    for (const char* text : {"", "a", "ab", "abc", "abcd"}) {
        EXPECT_EQ(as_text(base64_decode(base64_encode(as_bytes(text)))), text);
    }
    EXPECT_EQ(base64_encode(as_bytes("Orvan")), "T3J2YW4=");
    EXPECT_THROW(base64_decode("T3J2YW4"), std::invalid_argument);
    EXPECT_THROW(base64_decode("T3J2*W4="), std::invalid_argument);
}

}  // namespace
}  // namespace orvan

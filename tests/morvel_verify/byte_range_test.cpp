/*
 * Feeds file bytes and the four numbers of a ByteRange (start and length of two ranges) to
 * check_byte_range_integrity and compares what comes back. The first test looks only at the
 * findings, the second at the coverage flag, the spans and their digest.
 */
#include "morvel/verify/byte_range.h"

#include <gtest/gtest.h>

#include <limits>

namespace morvel {
namespace {

// Ranges that end early (16 + 2 = 18 of 22) or leave no gap (10 to 10) bring no finding. White
// space between the hex digits is accepted too, but "<0A>/X<1F>" has four foreign bytes inside its
// outer brackets.
TEST(ByteRange, FindsEveryUnsoundLayout) {
    const std::string file = "0123456789<0A1F>abcdef";  // 22 bytes, the gap from 10 to 16
    // The second range starts exactly where the first ends, so only the two ends beyond the file
    // may be reported, and no overlap.
    constexpr auto huge = std::numeric_limits<std::uint64_t>::max();
    struct Case {
        std::string file;
        ByteRange range;
        std::vector<std::string> findings;  // how each begins
    };
    for (const Case& test : {
             Case{file, {0, 10, 16, 6}, {}},
             Case{file, {0, 10, 16, 2}, {}},
             Case{file, {0, 10, 10, 12}, {}},
             Case{file, {2, 8, 16, 6}, {"ByteRange does not start at 0 (starts at 2)"}},
             Case{file, {0, 10, 16, 7}, {"second range extends beyond file: 23 > 22"}},
             Case{file, {0, 10, 9, 3}, {"ranges overlap: second range starts at 9 before first"}},
             Case{file, {0, 10, 11, 3}, {"gap between ranges is too small: 1 bytes"}},
             Case{file, {0, 9, 16, 6}, {"ByteRange gap does not contain a valid hex string"}},
             Case{file,
                  {0, huge, huge, huge},
                  {"first range extends beyond file", "second range extends beyond file"}},
             Case{"<>", {0, 0, 2, 0}, {"ByteRange gap hex string is empty"}},
             Case{"<0A1>", {0, 0, 5, 0}, {"ByteRange gap hex string has odd length"}},
             Case{"<0A\n 1F>", {0, 0, 8, 0}, {}},
             Case{"<0A>/X<1F>", {0, 0, 10, 0}, {"ByteRange gap contains 4 non-hex byte(s)"}},
         }) {
        const IntegrityResult result =
            check_byte_range_integrity(orvan::as_bytes(test.file), test.range);
        // Stops the test on a wrong count, since the loop below indexes both lists; it also
        // catches surplus findings.
        ASSERT_EQ(result.findings.size(), test.findings.size()) << test.file;
        for (std::size_t i = 0; i < test.findings.size(); ++i) {
            EXPECT_TRUE(result.findings[i].starts_with(test.findings[i])) << result.findings[i];
        }
    }
}

TEST(ByteRange, DigestsWhatIsSignedOnly) {
    const std::string file = "ab<00>cd";
    // The gap "<00>" takes bytes 2 to 5, so "ab" and "cd" are hashed as if joined.
    const IntegrityResult result = check_byte_range_integrity(orvan::as_bytes(file), {0, 2, 6, 2});
    EXPECT_TRUE(result.covers_whole_file);
    EXPECT_EQ(result.spans.value().digest(DigestAlgorithm::Sha256),
              compute_digest(DigestAlgorithm::Sha256, orvan::as_bytes("abcd")));
    // 6 + 3 = 9 passes the 8 bytes of the file, and then there are no spans to hash.
    EXPECT_FALSE(check_byte_range_integrity(orvan::as_bytes(file), {0, 2, 6, 3}).spans);
}

}  // namespace
}  // namespace morvel

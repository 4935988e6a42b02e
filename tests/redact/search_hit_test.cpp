/*
 * Checks that a search hit carries its text, page and block, and a snippet with some of the text
 * on both sides.
 */
#include "redact/search/search_hit.h"

#include <gtest/gtest.h>

namespace orvan::redact {
namespace {

TEST(SearchHit, ShowsSomeWordsAround) {
    pdf::TextRun run;
    run.text = "1234567890 1234567890 1234\n found  it 1234567890 1234567890 12 ";
    const pdf::CharacterTable table = pdf::build_character_table(std::vector{run});
    // Characters 28 up to 37 are "found  it". The snippet reaches 24 characters further each way,
    // to 4 and 61, then runs of white space become one space. An ellipsis stands only where text
    // was cut off.
    const SearchHit middle = build_search_hit(3, 7, table, 28, 37);
    EXPECT_EQ(middle.text, "found it");
    EXPECT_EQ(middle.snippet, "…567890 1234567890 1234 found it 1234567890 1234567890 1…");
    EXPECT_EQ(middle.page, 3u);
    EXPECT_EQ(middle.block_id, 7u);
    const auto size = static_cast<std::uint32_t>(table.size());
    EXPECT_EQ(build_search_hit(0, 0, table, 0, size).snippet,
              "1234567890 1234567890 1234 found it 1234567890 1234567890 12");
}

}  // namespace
}  // namespace orvan::redact

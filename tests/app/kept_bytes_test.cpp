/*
 * Tests that KeptBytes stores the successive states of a document without repeating what they
 * share, yet gives each one back whole. States are numbered from 1 in the order of keeping.
 */
#include "app/kept_bytes.h"

#include <gtest/gtest.h>

#include <string>

namespace orvan::app {
namespace {

TEST(KeptBytesTest, StatesOfADocumentShareWhatIsTheSame) {
    struct Case {
        std::string state;
        std::size_t memory;
    };
    const std::string file(100'000, 'a');
    // The numbers are what each state adds. "1,2,3" after "1" adds ",2,3", four bytes; "1,4" after
    // the return to "1" adds two. A letter in front shifts everything, so the whole state counts.
    const std::vector<Case> cases = {
        {file, file.size()},
        {file + "1", 1},
        {file + "1,2,3", 4},
        {file + "1", 0},    // undone
        {file + "1,4", 2},  // and changed otherwise
        {"b" + file, 1 + file.size()},
        {"", 0},
    };
    KeptBytes kept;
    for (const Case& one : cases)
        EXPECT_EQ(kept.keep(share(to_bytes(one.state))).memory, one.memory);
    for (std::size_t i = 0; i < cases.size(); ++i)
        EXPECT_TRUE(kept.copy(i + 1) == to_bytes(cases[i].state)) << i;

    // State 3 goes first, then all but 2 and 5.
    kept.release(3);
    kept.release_all_but({2, 5});
    for (const std::uint64_t gone : {1, 3, 4, 6})
        EXPECT_FALSE(kept.copy(gone)) << gone;
    EXPECT_TRUE(kept.copy(2) == to_bytes(cases[1].state));
}

TEST(KeptBytesTest, OnlyTheLongestStateTakesMemory) {
    KeptBytes kept;
    SharedBytes first = share(to_bytes("first"));
    SharedBytes longest = share(to_bytes("first, second, third"));
    SharedBytes second = share(to_bytes("first, second"));
    // Weak pointers show whether the buffers are still held, without holding them.
    const std::weak_ptr<const Bytes> memory_of_first = first;
    const std::weak_ptr<const Bytes> memory_of_second = second;
    for (SharedBytes* state : {&first, &longest, &second}) {
        kept.keep(*state);
        // Gives up the test's own share, which would otherwise keep the buffer alive.
        state->reset();
    }
    EXPECT_TRUE(memory_of_first.expired());
    EXPECT_TRUE(memory_of_second.expired());
    EXPECT_EQ(kept.copy(3), to_bytes("first, second"));
}

}  // namespace
}  // namespace orvan::app

#pragma once

#include <span>
#include <string>

#include "revision_objects.h"

namespace morvel {

// Accounts for the bytes of a signed file. A reader that stumbles over something looks for objects
// all over the file and shows what it finds. So nobody needs a table that lists a change: an odd
// one is enough. What is appended has to be an update that no reader takes in another way, and
// nothing may lie in wait among the signed bytes.

// What people could see other than now if a reader looked for the objects itself, as an update can
// make it do; else nothing.
std::string find_trap(const ParsedRevision& revision);

// The first object from `begin` on that readers take for different things, or nothing: then any
// harmless change can exchange what people see. Of an entry that stands twice with different
// values, some take the first one, some the last, and some either, by how many others there are.
std::string find_second_reading(const ParsedRevision& revision, std::size_t begin);

// Where a signature keeps its value, in the midst of the signed bytes.
struct UnsignedGap {
    std::size_t begin = 0, end = 0;
};

// What lets readers take something else than a signature out of such bytes, or out of those behind
// the file, where the next signature may have them. Looks at the objects from `begin` on.
std::string find_unsigned_part(const ParsedRevision& revision, std::size_t begin,
                               std::span<const UnsignedGap> gaps);

// The first thing that keeps people from knowing what all readers make of an update, or nothing.
// `revived` are objects from before that only the update brings to the pages.
std::string find_doubt(const ParsedRevision& before, const ParsedRevision& after,
                       std::span<const std::uint32_t> revived);

}  // namespace morvel

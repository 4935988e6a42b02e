#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "revision_objects.h"

namespace morvel {

// Accounts for the bytes of a signed file. A reader that stumbles over something looks for objects
// all over the file and shows what it finds. So nobody needs a table that lists a change: an odd
// one is enough. What is appended has to be an update that no reader takes in another way, and
// nothing may lie in wait among the signed bytes.

// An object that those who look for them find behind the place where these bytes list it, and which
// says something else there. Old forms are full of copies that say the same.
std::optional<std::uint32_t> find_stray(std::string_view file, const ParsedRevision& revision);

// Where a table leads to something else, many readers look for all objects.
bool stand_where_listed(std::string_view file, const RevisionObjects& listed);

// Where a signature keeps its value, in the midst of the signed bytes.
struct UnsignedGap {
    std::size_t begin = 0, end = 0;
};

// What lets readers take something else than a signature out of such bytes, or out of those behind
// the file, where the next signature may have them. `file` ends with a revision, and the objects
// from `begin` on came with it.
std::string find_unsigned_part(std::string_view file, std::size_t begin,
                               const RevisionObjects& listed, std::span<const UnsignedGap> gaps);

struct Update {
    std::string_view file;  // up to behind the update's "%%EOF"
    std::size_t begin = 0;  // behind that of the revision before
    const ParsedRevision& before;
    const ParsedRevision& after;
};

// The first thing that keeps people from knowing what all readers make of the update, or nothing.
// `revived` are objects from before that only the update brings to the pages.
std::string find_doubt(const Update& update, std::span<const std::uint32_t> revived);

}  // namespace morvel

#pragma once

#include <compare>
#include <cstdint>
#include <set>
#include <span>
#include <string_view>
#include <vector>

#include "pdfobj/document.h"

namespace morvel {

struct RevisionInfo;

// Where a revision keeps one object. The bytes of an updated file are never rewritten, so an
// object that two revisions keep at the same place is the same in both.
struct StoredObject {
    std::uint32_t number = 0;
    std::uint16_t generation = 0;
    std::int64_t offset = 0;   // of the object, or of the object stream that holds it
    std::uint32_t holder = 0;  // this stream; 0 for an object that stands by itself
    std::int32_t index = -1;   // within the stream

    auto operator<=>(const StoredObject&) const = default;
};

// All objects that a reader of the revision finds, by number.
class RevisionObjects {
  public:
    RevisionObjects() = default;
    explicit RevisionObjects(const orvan::pdfobj::Document& document);

    std::span<const StoredObject> all() const { return objects_; }

    // Nearly always none or one; a broken file can list a number with several generations.
    std::span<const StoredObject> find(std::uint32_t number) const;

    // The object streams that hold some of them. Nothing refers to these, but what they say of
    // themselves decides how their objects are read.
    const std::set<std::uint32_t>& holders() const { return holders_; }

    // The numbers that `later` keeps elsewhere, has newly or has no more; ascending.
    std::vector<std::uint32_t> changed_in(const RevisionObjects& later) const;

  private:
    std::vector<StoredObject> objects_;
    std::set<std::uint32_t> holders_;
};

// A revision as its readers saw it.
struct ParsedRevision {
    std::string_view file;  // up to the end of its "%%EOF"
    orvan::pdfobj::Document document;
    RevisionObjects stored;
};

// Goes through two revisions side by side as a reader does, from the trailer down, and follows each
// reference as its own revision resolves it. Every difference that is met has to be allowed at its
// place; what is not met cannot be seen.
//
// Fills in `info`, whose signatures are known. Throws CoreError when the work has no end.
void judge_changes(const ParsedRevision& before, const ParsedRevision& after, RevisionInfo& info);

}  // namespace morvel

#pragma once

#include "object_uses.h"
#include "revisions.h"

namespace morvel {

struct RevisionView {
    const orvan::pdfobj::Document& document;
    const StoredObjects& stored;
};

// Judges what a revision changed and fills in `info`, whose has_signature and has_doc_timestamp
// are set. `uses` describes the revision before; `changed` are the numbers that differ.
void classify_revision(const RevisionView& before, const RevisionView& after,
                       const ObjectUses& uses, std::span<const std::uint32_t> changed,
                       RevisionInfo& info);

}  // namespace morvel

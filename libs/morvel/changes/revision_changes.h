#pragma once

#include "parts.h"
#include "revision_objects.h"
#include "revisions.h"

namespace morvel {

// Goes through two revisions side by side as a reader does, from the trailer down, and follows each
// reference as its own revision resolves it. Every difference that is met has to be allowed at its
// place; what is not met cannot be seen.
//
// Fills in `info`, whose signatures are known. Throws CoreError when the work has no end.
void judge_changes(const ParsedRevision& before, const ParsedRevision& after, RevisionInfo& info);

}  // namespace morvel

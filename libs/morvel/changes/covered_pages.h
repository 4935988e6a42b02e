#pragma once

#include "page_pictures.h"
#include "revisions.h"

namespace morvel {

// A page on which a later revision touches or changes what the signer saw; or that looks different
// without anything new on it.
struct CoveredPage {
    std::size_t page = 0;
    std::size_t revision = 0;  // an index into the analysis
    Harm harm = Harm::None;
};

// For each of these revisions, with which somebody signed: looks at the pages on which later ones
// show something new or draw them anew, as they were then and as they are now. None where that
// cannot be done.
std::vector<std::optional<std::vector<CoveredPage>>> find_covered_pages(
    orvan::ByteView pdf, const RevisionAnalysis& analysis,
    std::span<const std::size_t> signed_revisions, const PagePainter& painter);

}  // namespace morvel

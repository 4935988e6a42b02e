#pragma once

#include "page_pictures.h"
#include "revisions.h"

namespace morvel {

// A page on which a later revision hides what the signer saw.
struct CoveredPage {
    std::size_t page = 0;
    std::size_t revision = 0;  // an index into the analysis
};

// Looks at the pages on which later revisions show something new, as they were when the signed
// bytes ended and as they are now. None when one of them cannot be compared.
std::optional<std::vector<CoveredPage>> find_covered_pages(const RevisionAnalysis& analysis,
                                                           std::uint64_t signed_end,
                                                           const PagePainter& painter);

}  // namespace morvel

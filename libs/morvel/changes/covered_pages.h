#pragma once

#include "page_pictures.h"
#include "revisions.h"

namespace morvel {

// For each of these revisions, with which somebody signed: what all pages show now that they did
// not show then. None where that cannot be told. Without a comparer the analysis alone speaks, and
// nobody can tell what the later looks that it knows of do to the pages.
std::vector<std::optional<PageComparison>> compare_pages(
    orvan::ByteView pdf, const RevisionAnalysis& analysis,
    std::span<const std::size_t> signed_revisions, const PageComparer& comparer);

}  // namespace morvel

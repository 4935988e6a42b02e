#include "covered_pages.h"

#include <algorithm>
#include <set>

namespace morvel {

std::optional<std::vector<CoveredPage>> find_covered_pages(const RevisionAnalysis& analysis,
                                                           std::uint64_t signed_end,
                                                           const PagePainter& painter) {
    const std::vector<RevisionInfo>& revisions = analysis.revisions;
    const std::size_t own = revision_signed_at(analysis, signed_end).value_or(revisions.size());
    const auto draws_on = [&](std::size_t revision, std::size_t page) {
        return std::ranges::binary_search(revisions[revision].drawn_pages, page);
    };
    std::set<std::size_t> pages;
    for (std::size_t i = own + 1; i < revisions.size(); ++i)
        pages.insert(revisions[i].drawn_pages.begin(), revisions[i].drawn_pages.end());
    if (!pages.empty() && !painter) return std::nullopt;

    std::vector<CoveredPage> covered;
    for (const std::size_t page : pages) {
        const auto picture_of = [&](std::size_t revision) {
            return painter(revisions[revision].marker_end, page);
        };
        const auto signed_page = picture_of(own);
        const auto present_page = signed_page ? picture_of(revisions.size() - 1) : std::nullopt;
        if (!present_page) return std::nullopt;
        if (!hides_something(*signed_page, *present_page)) continue;
        // The first after which something is missing has done it.
        std::size_t culprit = own + 1;
        for (; culprit + 1 < revisions.size(); ++culprit) {
            if (!draws_on(culprit, page)) continue;
            const auto picture = picture_of(culprit);
            if (picture && hides_something(*signed_page, *picture)) break;
        }
        covered.push_back({page, culprit});
    }
    return covered;
}

}  // namespace morvel

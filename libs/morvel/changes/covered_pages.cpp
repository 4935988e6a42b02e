/*
 * Finds out for each signed revision whether later drawings harm the pages it covers, and keeps
 * complete answers for the life of the process. compare_pages gathers the later drawings with
 * later_looks and asks known_or, which on a miss runs compare_with_known. That one gives the
 * comparer only the pages for which no earlier signer in the same call has an answer. Results
 * stand in the order of signed_revisions, and an empty one means that no comparison was made.
 */
#include <algorithm>
#include <map>
#include <mutex>

#include "../core/digest.h"
#include "base/packed_values.h"
#include "revisions.h"

namespace morvel {

namespace {

// The same file is judged several times: when it is opened, before it is signed, and on demand.
template <typename Find>
std::optional<PageComparison> known_or(const Bytes& question, const Find& find) {
    constexpr std::size_t most_answers = 1'000;
    static std::mutex mutex;
    static std::map<Bytes, PageComparison> answers;
    {
        // The lock is not held while find runs, so a slow comparison does not block others. Two
        // threads may then work out the same answer, and emplace keeps the first.
        const std::lock_guard lock(mutex);
        const auto known = answers.find(question);
        if (known != answers.end()) return known->second;
    }
    const std::optional<PageComparison> answer = find();
    // What was not looked at for lack of time may be next time.
    if (!answer || answer->compared_count < answer->page_count) return answer;
    const std::lock_guard lock(mutex);
    // Bounds the memory by starting afresh, without regard to which answers are in use.
    if (answers.size() == most_answers) answers.clear();
    answers.emplace(question, *answer);
    return answer;
}

// What came to each page since, and with which revision.
std::vector<DrawnPage> later_looks(std::span<const RevisionInfo> revisions,
                                   std::size_t signed_revision) {
    const auto later = revisions.subspan(signed_revision + 1);
    // Ordered maps give the looks a fixed order, on which the comparison of pages in
    // compare_with_known and the key in compare_pages rely.
    std::map<std::size_t, std::map<orvan::pdfobj::ObjectId, LaterLook>> pages;
    for (std::size_t i = signed_revision + 1; i < revisions.size(); ++i) {
        for (const DrawnPage& page : revisions[i].drawn_pages) {
            for (LaterLook look : page.looks) {
                look.revision = i;
                // What lies in places that were there when the page was signed is foreseen.
                look.is_foreseen |= std::ranges::none_of(later, [&](const RevisionInfo& revision) {
                    return revision.new_annotations.contains(look.annotation);
                });
                // A later revision replaces an earlier one: an annotation drawn in revisions 2 and
                // 4 is kept with 4.
                pages[page.page][look.annotation] = look;
            }
        }
    }
    std::vector<DrawnPage> result;
    for (const auto& [page, looks] : pages) {
        result.push_back({page});
        for (const auto& [annotation, look] : looks)
            result.back().looks.push_back(look);
    }
    return result;
}

// Most pages show the same to several signers: each asks only for those that no earlier one has
// seen as he did.
template <typename Compare>
std::optional<PageComparison> compare_with_known(
    std::span<const DrawnPage> later, std::span<const std::vector<DrawnPage>> asked,
    std::span<const std::optional<PageComparison>> answers, const Compare& compare) {
    std::vector<DrawnPage> unknown;
    std::vector<PageHarm> harms;
    for (const DrawnPage& page : later) {
        std::size_t i = 0;
        // Stops at the first signer who has an answer and asked about an equal page; i reaches
        // asked.size() if there is none.
        while (i < asked.size() &&
               (!answers[i] || std::ranges::find(asked[i], page) == asked[i].end()))
            ++i;
        if (i == asked.size()) {
            unknown.push_back(page);
            continue;
        }
        std::ranges::copy_if(answers[i]->harms, std::back_inserter(harms),
                             [&](const PageHarm& harm) { return harm.page == page.page; });
    }
    std::optional<PageComparison> result = compare(unknown);
    if (!result) return result;
    // Harms taken over are only as complete as the comparison they came from. If the first
    // signer's got through 3 of 10 pages, this result claims no more than 3, and known_or does not
    // store it.
    if (!answers.empty() && answers.front())
        result->compared_count = std::min(result->compared_count, answers.front()->compared_count);
    result->harms.insert(result->harms.end(), harms.begin(), harms.end());
    // Brings new and reused harms into page order and keeps the order within a page.
    std::ranges::stable_sort(result->harms, {}, &PageHarm::page);
    return result;
}

}  // namespace

std::vector<std::optional<PageComparison>> compare_pages(
    orvan::ByteView pdf, const RevisionAnalysis& analysis,
    std::span<const std::size_t> signed_revisions, const PageComparer& comparer) {
    std::vector<std::optional<PageComparison>> result;
    std::vector<std::vector<DrawnPage>> asked;  // of each
    Bytes whole;
    for (const std::size_t revision : signed_revisions) {
        std::vector<DrawnPage> later = later_looks(analysis.revisions, revision);
        // asked and result grow by one entry per signer, so here both have the same length and an
        // index means the same signer in each.
        const auto earlier = std::span(std::as_const(asked));
        if (revision + 1 == analysis.revisions.size()) {
            result.emplace_back(PageComparison{});  // nothing follows
        } else if (!comparer) {
            // Without a comparer only the case where nothing was drawn later can be answered.
            result.push_back(later.empty() ? std::optional(PageComparison{}) : std::nullopt);
        } else {
            // Computed at most once per call, and only if a comparison is needed.
            if (whole.empty()) whole = compute_digest(DigestAlgorithm::Sha256, {pdf});
            const std::uint64_t length = analysis.revisions[revision].marker_end;
            Bytes question = whole;
            orvan::pack(question, length);
            for (const DrawnPage& page : later) {
                for (const LaterLook& look : page.looks)
                    orvan::pack(question, look.is_foreseen);
            }
            // The lambda runs before push_back adds its answer, so it sees the results of earlier
            // signers only.
            result.push_back(known_or(question, [&] {
                return compare_with_known(later, earlier, result, [&](const auto& pages) {
                    return comparer(length, pages, earlier.empty());
                });
            }));
        }
        asked.push_back(std::move(later));
    }
    return result;
}

}  // namespace morvel

#include "covered_pages.h"

#include <algorithm>
#include <map>
#include <mutex>
#include <set>

#include "../core/digest.h"
#include "base/packed_values.h"
#include "base/parallel.h"

namespace morvel {

namespace {

// Every further signature has all earlier ones judged again, before and after it is made, but what
// a revision did to a page stays as it is.
class KnownAnswers {
  public:
    template <typename Find>
    std::optional<Harm> find_or(const Bytes& question, const Find& find) {
        {
            const std::lock_guard lock(mutex_);
            const auto known = answers_.find(question);
            if (known != answers_.end()) return known->second;
        }
        const std::optional<Harm> answer = find();
        const std::lock_guard lock(mutex_);
        if (answers_.size() == most_answers) answers_.clear();
        if (answer) answers_.emplace(question, *answer);
        return answer;
    }

  private:
    static constexpr std::size_t most_answers = 20'000;

    std::mutex mutex_;
    std::map<Bytes, Harm> answers_;
};

// For each revision a digest that stands for all bytes up to its end.
std::vector<Bytes> digests_of_states(const std::vector<RevisionInfo>& revisions, ByteView pdf) {
    std::vector<Bytes> digests;
    std::uint64_t start = 0;
    for (const RevisionInfo& revision : revisions) {
        const std::uint64_t end = std::clamp<std::uint64_t>(revision.marker_end, start, pdf.size());
        const ByteView before = digests.empty() ? ByteView() : ByteView(digests.back());
        digests.push_back(
            compute_digest(DigestAlgorithm::Sha256, {before, pdf.subspan(start, end - start)}));
        start = end;
    }
    return digests;
}

// One page in all its states.
class PageHistory {
  public:
    PageHistory(const std::vector<RevisionInfo>& revisions, const std::vector<Bytes>& states,
                std::size_t page, const PagePainter& painter)
        : revisions_(revisions), states_(states), page_(page), painter_(painter) {}

    // The worst of all later revisions, the first of these; none when one cannot be drawn.
    std::optional<CoveredPage> judge(std::size_t signed_revision) const {
        static KnownAnswers known;
        CoveredPage worst{page_};
        for (std::size_t i = signed_revision + 1; i < revisions_.size(); ++i) {
            const DrawnPage* drawn = drawn_in(i);
            if (drawn == nullptr) continue;
            const std::vector<LaterLook> looks = looks_of(*drawn, signed_revision);
            Bytes question = states_[i];
            orvan::pack(question, page_);
            for (const LaterLook& look : looks) {
                orvan::pack(question, look.annotation.number);
                orvan::pack(question, look.is_foreseen);
            }
            const auto harm =
                known.find_or(question, [&] { return harm_done_in(i, looks, drawn->is_redrawn); });
            if (!harm) return std::nullopt;
            if (*harm > worst.harm) worst = {page_, i, *harm};
        }
        return worst;
    }

  private:
    // Compares it with the revision before. None when the page cannot be drawn.
    std::optional<Harm> harm_done_in(std::size_t revision, std::span<const LaterLook> looks,
                                     bool is_redrawn) const {
        const std::uint64_t former = revisions_[revision - 1].marker_end;
        const std::uint64_t present = revisions_[revision].marker_end;
        if (is_redrawn) {  // all that was there must look as before
            const auto before = painter_({former, page_, looks}),
                       after = painter_({present, page_, looks});
            if (!before || !after) return std::nullopt;
            if (before->image.pixels != after->image.pixels) return Harm::Changed;
        }
        if (looks.empty()) return Harm::None;
        const auto marks = painter_({present, page_, looks, true});
        if (!marks) return std::nullopt;
        if (marks->image.pixels.empty()) return Harm::None;
        const auto before = painter_({former, page_, looks, false, marks->part});
        if (!before) return std::nullopt;
        return harm_done(*before, *marks);
    }

    // What lies in places that were there when the page was signed is foreseen.
    std::vector<LaterLook> looks_of(const DrawnPage& drawn, std::size_t signed_revision) const {
        std::vector<LaterLook> looks = drawn.looks;
        for (LaterLook& look : looks) {
            look.is_foreseen |= std::ranges::none_of(
                std::span(revisions_).subspan(signed_revision + 1), [&](const RevisionInfo& later) {
                    return later.new_annotations.contains(look.annotation);
                });
        }
        return looks;
    }

    const DrawnPage* drawn_in(std::size_t revision) const {
        const auto& pages = revisions_[revision].drawn_pages;
        const auto found = std::ranges::find(pages, page_, &DrawnPage::page);
        return found == pages.end() ? nullptr : &*found;
    }

    const std::vector<RevisionInfo>& revisions_;
    const std::vector<Bytes>& states_;
    std::size_t page_;
    const PagePainter& painter_;
};

}  // namespace

std::vector<std::optional<std::vector<CoveredPage>>> find_covered_pages(
    orvan::ByteView pdf, const RevisionAnalysis& analysis,
    std::span<const std::size_t> signed_revisions, const PagePainter& painter) {
    std::vector<std::optional<std::vector<CoveredPage>>> result(signed_revisions.size());
    if (signed_revisions.empty()) return result;
    const std::vector<RevisionInfo>& revisions = analysis.revisions;
    std::set<std::size_t> drawn;
    for (std::size_t i = std::ranges::min(signed_revisions) + 1; i < revisions.size(); ++i) {
        for (const DrawnPage& page : revisions[i].drawn_pages)
            drawn.insert(page.page);
    }
    // Some initial every page; nobody signs a book a hundred times.
    constexpr std::size_t most_comparisons = 5'000;
    if (!drawn.empty() && (!painter || drawn.size() * signed_revisions.size() > most_comparisons)) {
        return result;
    }

    const std::vector<std::size_t> pages(drawn.begin(), drawn.end());
    const std::vector<Bytes> states =
        pages.empty() ? std::vector<Bytes>() : digests_of_states(revisions, pdf);
    std::vector<std::vector<std::optional<CoveredPage>>> verdicts(pages.size());
    orvan::run_parallel(pages.size(), [&](std::size_t i, std::size_t) {
        const PageHistory history(revisions, states, pages[i], painter);
        for (const std::size_t revision : signed_revisions)
            verdicts[i].push_back(history.judge(revision));
    });
    for (std::size_t signature = 0; signature < result.size(); ++signature) {
        result[signature].emplace();
        for (std::size_t i = 0; i < pages.size() && result[signature]; ++i) {
            const std::optional<CoveredPage>& covered = verdicts[i][signature];
            if (!covered) {
                result[signature].reset();
            } else if (covered->harm != Harm::None) {
                result[signature]->push_back(*covered);
            }
        }
    }
    return result;
}

}  // namespace morvel

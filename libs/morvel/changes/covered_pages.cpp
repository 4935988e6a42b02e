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

struct Verdict {
    bool is_known = true;
    std::optional<std::size_t> culprit;  // the first revision after which something is missing
};

// Every further signature has all earlier ones judged again, before and after it is made, but what
// a revision did to a page stays as it is.
class KnownAnswers {
  public:
    template <typename Find>
    std::optional<bool> find_or(const Bytes& question, const Find& find) {
        {
            const std::lock_guard lock(mutex_);
            const auto known = answers_.find(question);
            if (known != answers_.end()) return known->second;
        }
        const std::optional<bool> answer = find();
        const std::lock_guard lock(mutex_);
        if (answers_.size() == most_answers) answers_.clear();
        if (answer) answers_.emplace(question, *answer);
        return answer;
    }

  private:
    static constexpr std::size_t most_answers = 20'000;

    std::mutex mutex_;
    std::map<Bytes, bool> answers_;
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

    Verdict judge(std::size_t signed_revision) {
        static KnownAnswers known;
        for (std::size_t i = signed_revision + 1; i < revisions_.size(); ++i) {
            const DrawnPage* drawn = drawn_in(i);
            if (drawn == nullptr) continue;
            const std::vector<LaterLook> awaited = awaited_looks(signed_revision, i);
            Bytes question = states_[i];
            orvan::pack(question, page_);
            for (const LaterLook& look : drawn->looks) {
                orvan::pack(question, look.annotation.number);
                orvan::pack(question, look.is_certain);
            }
            for (const LaterLook& look : awaited)
                orvan::pack(question, look.annotation.number);
            const auto answer =
                known.find_or(question, [&] { return alters_page(i, drawn->looks, awaited); });
            if (!answer) return {false, std::nullopt};
            if (*answer) return {.culprit = i};
        }
        return {};
    }

  private:
    // Compares it with the revision before. None when the page cannot be drawn.
    std::optional<bool> alters_page(std::size_t revision, const std::vector<LaterLook>& looks,
                                    const std::vector<LaterLook>& awaited) const {
        const auto before = paint(revision - 1, {}), after = paint(revision, looks);
        if (!before || !after) return std::nullopt;
        // Nothing new is seen: the page was only written in another way.
        if (looks.empty()) return before->image.pixels != after->image.pixels;
        if (hides_something(*before, *after)) return true;
        if (awaited.empty()) return adds_to_words(*before, *after);
        // What was filled in or signed where there was a field for it stands among the words of a
        // form, and the signer knew of it. All else has to keep away from them.
        std::vector<LaterLook> others = awaited;  // the first that names an annotation counts
        others.insert(others.end(), looks.begin(), looks.end());
        const auto bare = paint(revision - 1, awaited), rest = paint(revision, others);
        if (!bare || !rest) return std::nullopt;
        return adds_to_words(*bare, *rest);
    }

    // In places that were there when the page was signed.
    std::vector<LaterLook> awaited_looks(std::size_t signed_revision, std::size_t revision) const {
        std::vector<LaterLook> looks;
        const auto since = std::span(revisions_).subspan(signed_revision + 1);
        for (const LaterLook& look : drawn_in(revision)->looks) {
            const bool has_come_since = std::ranges::any_of(since, [&](const RevisionInfo& later) {
                return later.new_annotations.contains(look.annotation);
            });
            if (!has_come_since) looks.push_back({look.annotation, false, true});
        }
        return looks;
    }

    const DrawnPage* drawn_in(std::size_t revision) const {
        const auto& pages = revisions_[revision].drawn_pages;
        const auto found = std::ranges::find(pages, page_, &DrawnPage::page);
        return found == pages.end() ? nullptr : &*found;
    }

    std::shared_ptr<const PagePicture> paint(std::size_t revision,
                                             const std::vector<LaterLook>& later) const {
        return painter_({revisions_[revision].marker_end, page_, later});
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
    std::vector<std::vector<Verdict>> verdicts(pages.size());
    orvan::run_parallel(pages.size(), [&](std::size_t i, std::size_t) {
        PageHistory history(revisions, states, pages[i], painter);
        for (const std::size_t revision : signed_revisions)
            verdicts[i].push_back(history.judge(revision));
    });
    for (std::size_t signature = 0; signature < result.size(); ++signature) {
        result[signature].emplace();
        for (std::size_t i = 0; i < pages.size() && result[signature]; ++i) {
            const auto& [is_known, culprit] = verdicts[i][signature];
            if (!is_known) result[signature].reset();
            if (culprit) result[signature]->push_back({pages[i], *culprit});
        }
    }
    return result;
}

}  // namespace morvel

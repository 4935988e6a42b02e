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
// was found out about a page holds for as long as nobody draws on it.
class KnownVerdicts {
  public:
    template <typename Find>
    Verdict find_or(const Bytes& question, const Find& find) {
        {
            const std::lock_guard lock(mutex_);
            const auto known = verdicts_.find(question);
            if (known != verdicts_.end()) return known->second;
        }
        const Verdict verdict = find();
        const std::lock_guard lock(mutex_);
        if (verdicts_.size() == most_verdicts) verdicts_.clear();
        if (verdict.is_known) verdicts_.emplace(question, verdict);
        return verdict;
    }

  private:
    static constexpr std::size_t most_verdicts = 20'000;

    std::mutex mutex_;
    std::map<Bytes, Verdict> verdicts_;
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
        std::vector<std::size_t> later;  // that draw on the page
        for (std::size_t i = signed_revision + 1; i < revisions_.size(); ++i) {
            if (drawn_in(i) != nullptr) later.push_back(i);
        }
        if (later.empty()) return {};
        // Until the next drawing came, everybody signed the same page.
        static KnownVerdicts known;
        Bytes question = states_[later.back()];
        orvan::pack(question, page_);
        for (const std::size_t revision : later) {
            orvan::pack(question, revision);
            for (const LaterLook& look : drawn_in(revision)->looks) {
                orvan::pack(question, look.annotation.number);
                orvan::pack(question, look.is_certain);
                orvan::pack(question, has_come_since(signed_revision, revision, look));
            }
        }
        return known.find_or(question, [&] { return compare(signed_revision, later); });
    }

  private:
    Verdict compare(std::size_t signed_revision, const std::vector<std::size_t>& later) {
        const auto& signed_page = picture(signed_revision, signed_revision);
        const auto& present_page = picture(later.back(), signed_revision);
        if (!signed_page || !present_page) return {false, std::nullopt};
        // Nothing new is seen: the page was only written in another way.
        const bool is_the_same = std::ranges::all_of(
            later, [&](std::size_t revision) { return drawn_in(revision)->looks.empty(); });
        // What was filled in or signed where there was a field for it stands among the words of a
        // form, and the signer knew of it. All else has to keep away from them.
        const std::vector<LaterLook> awaited = awaited_looks(signed_revision, later);
        const auto& bare_page = picture(signed_revision, signed_revision, awaited);
        if (!bare_page) return {false, std::nullopt};
        bool is_known = true;
        const auto has_altered = [&](std::size_t revision) {
            const auto& then = picture(revision, signed_revision);
            const auto& without_awaited = picture(revision, signed_revision, awaited);
            if (!then || !without_awaited) return is_known = false;
            if (is_the_same) return then->image.pixels != signed_page->image.pixels;
            return hides_something(*signed_page, *then) ||
                   adds_to_words(*bare_page, *without_awaited);
        };
        if (!has_altered(later.back())) return {is_known, std::nullopt};
        return {.culprit = *std::ranges::find_if(later.begin(), later.end() - 1, has_altered)};
    }

    bool has_come_since(std::size_t signed_revision, std::size_t revision,
                        const LaterLook& look) const {
        const auto brings_it = [&](const RevisionInfo& later) {
            return later.new_annotations.contains(look.annotation);
        };
        return std::any_of(revisions_.begin() + static_cast<std::ptrdiff_t>(signed_revision) + 1,
                           revisions_.begin() + static_cast<std::ptrdiff_t>(revision) + 1,
                           brings_it);
    }

    // In places that were there when the page was signed.
    std::vector<LaterLook> awaited_looks(std::size_t signed_revision,
                                         const std::vector<std::size_t>& later) const {
        std::vector<LaterLook> looks;
        for (const std::size_t revision : later) {
            for (const LaterLook& look : drawn_in(revision)->looks) {
                if (!has_come_since(signed_revision, revision, look))
                    looks.push_back({look.annotation, false, true});
            }
        }
        return looks;
    }

    const DrawnPage* drawn_in(std::size_t revision) const {
        const auto& pages = revisions_[revision].drawn_pages;
        const auto found = std::ranges::find(pages, page_, &DrawnPage::page);
        return found == pages.end() ? nullptr : &*found;
    }

    // As the page may look to others after `revision`, if what came until `since` is beyond doubt.
    const std::shared_ptr<const PagePicture>& picture(std::size_t revision, std::size_t since,
                                                      const std::vector<LaterLook>& left_out = {}) {
        std::vector<LaterLook> later = left_out;  // the first that names an annotation counts
        for (std::size_t i = since + 1; i <= revision; ++i) {
            if (const DrawnPage* drawn = drawn_in(i)) {
                later.insert(later.end(), drawn->looks.begin(), drawn->looks.end());
            }
        }
        const auto [entry, is_new] = pictures_.try_emplace({revision, later});
        if (is_new) entry->second = painter_({revisions_[revision].marker_end, page_, later});
        return entry->second;
    }

    const std::vector<RevisionInfo>& revisions_;
    const std::vector<Bytes>& states_;
    std::size_t page_;
    const PagePainter& painter_;
    std::map<std::pair<std::size_t, std::vector<LaterLook>>, std::shared_ptr<const PagePicture>>
        pictures_;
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

/*
 * Compares how pages look in a signed state of a file with how they look in the whole file, in
 * forked copies of the process that work side by side under time limits. The comparer builds both
 * states; Comparison cuts the pages into parts, sends each to its worker's copy as packed bytes,
 * and merges the harms that come back in page order. A part without an answer lowers the count of
 * compared pages, and a page in it that had something new is reported as changed all over. A
 * runtime error while the states are built gives no comparison.
 */
#include "signed_pages.h"

#include <algorithm>
#include <future>
#include <utility>

#include "base/packed_values.h"
#include "base/parallel.h"
#include "base/process.h"
#include "opening.h"
#include "pdf/signed_page.h"

namespace orvan::pdf {

namespace {

using Clock = std::chrono::steady_clock;

// People wait for the verdict. What was not looked at by then is told. Only pages with something
// new may take longer, each on its own: a slow one among the others must not hide what they show.
constexpr std::chrono::seconds longest_comparison(8);
constexpr std::chrono::seconds longest_drawing(10);
constexpr std::size_t pages_at_once = 4;

// What came to a page that cannot be compared may be anywhere on it.
morvel::PageHarm all_of(const morvel::DrawnPage& page) {
    // Needs at least one look, since it takes the revision of the last; run() checks that before
    // it calls.
    return {.page = page.page,
            .revision = page.looks.back().revision,
            .harm = morvel::Harm::Added,
            .places = {{0, 0, 1, 1}}};
}

// Pages of a signed state and of the whole file, by copies of the process side by side.
class Comparison {
  public:
    Comparison(Engine& engine, const SignedStates& states, std::span<const morvel::DrawnPage> later,
               bool others_too)
        : engine_(engine), states_(states), later_(later), others_too_(others_too) {}

    morvel::PageComparison run() {
        morvel::PageComparison result;
        // The larger count, so that pages which only one of the two states has are counted too.
        result.page_count = std::max(states_.before.page_count, states_.after.page_count);
        const std::vector<Part> parts = find_parts(result.page_count);
        std::vector<std::optional<std::vector<morvel::PageHarm>>> harms(parts.size());
        const Clock::time_point end = Clock::now() + longest_comparison;
        // One slot for each worker, filled at first need and used again for its later parts, so no
        // two threads talk to the same copy.
        std::vector<std::unique_ptr<ForkedServer>> copies(worker_count());
        run_parallel(parts.size(), [&](std::size_t part, std::size_t worker) {
            // Rounded up, so 0.2 seconds left still give a limit of 1. With no time left the part
            // is skipped, whether it has news or not, and its empty entry is treated below like a
            // failure.
            const auto rest = std::chrono::ceil<std::chrono::seconds>(end - Clock::now());
            if (rest.count() <= 0) return;
            const bool has_news = !parts[part].front().looks.empty();
            harms[part] = ask(copies[worker], parts[part], has_news ? longest_drawing : rest);
        });
        result.compared_count = result.page_count;
        for (std::size_t part = 0; part < parts.size(); ++part) {
            if (harms[part]) {
                std::ranges::move(*harms[part], std::back_inserter(result.harms));
            } else {
                if (!parts[part].front().looks.empty())
                    result.harms.push_back(all_of(parts[part].front()));
                // Ends as the lowest first page of the parts without an answer: if those beginning
                // with pages 7 and 3 fail, it is 3. Pages below it were answered or not asked for.
                result.compared_count = std::min(result.compared_count, parts[part].front().page);
            }
        }
        // Parts with news came first, so the harms are not yet in page order. Those of one page
        // keep their order.
        std::ranges::stable_sort(result.harms, {}, &morvel::PageHarm::page);
        return result;
    }

  private:
    // Pages that are compared together.
    using Part = std::vector<morvel::DrawnPage>;

    // Pages with something new come first: nobody signs over words for lack of time.
    std::vector<Part> find_parts(std::size_t page_count) const {
        std::vector<Part> parts;
        for (const morvel::DrawnPage& page : later_) {
            if (page.page < page_count) parts.push_back({page});
        }
        const std::size_t news_count = parts.size();
        for (std::size_t page = 0; others_too_ && page < page_count; ++page) {
            if (std::ranges::find(later_, page, &morvel::DrawnPage::page) != later_.end()) continue;
            // While there are only parts with news, a new one has to be started: run() takes those
            // to hold one page. Ten other pages make parts of 4, 4 and 2.
            if (parts.size() == news_count || parts.back().size() == pages_at_once)
                parts.emplace_back();
            // Only the number is set; the empty looks tell run() that nothing new is known of this
            // page.
            parts.back().push_back({page});
        }
        return parts;
    }

    // None when they cannot be compared.
    std::optional<std::vector<morvel::PageHarm>> ask(std::unique_ptr<ForkedServer>& copy,
                                                     const Part& pages,
                                                     std::chrono::seconds time_limit) {
        const Bytes request = packed(pages);
        try {
            std::optional<Bytes> answer;
            // Without an answer the same request goes to a fresh copy, until one answers or a
            // runtime error ends the loop.
            while (!answer) {
                if (!copy) copy = new_copy();
                answer = copy->ask(request, time_limit);
                if (!answer) copy.reset();  // it had just ended
            }
            return Unpacker(*answer).take<std::vector<morvel::PageHarm>>();
        } catch (const std::runtime_error&) {
            // After an error this worker's next part begins with a new copy.
            copy.reset();
            return std::nullopt;
        }
    }

    // The copy builds its SignedPages at the first request and keeps them for later ones. It
    // captures this object, which must therefore outlive it; the copies are local to run().
    std::unique_ptr<ForkedServer> new_copy() {
        return engine_.request_table([this](DocumentTable&) {
            return std::make_unique<ForkedServer>(
                [this, pages = std::shared_ptr<SignedPages>()](ByteView request) mutable {
                    if (!pages) pages = std::make_shared<SignedPages>(states_);
                    std::vector<morvel::PageHarm> harms;
                    for (const auto& page :
                         Unpacker(request).take<std::vector<morvel::DrawnPage>>())
                        std::ranges::move(pages->compare(page), std::back_inserter(harms));
                    return packed(harms);
                },
                DocumentCopies::memory_limit(states_.file->size()));
        });
    }

    // Both states and the list of pages belong to the caller and are only borrowed while run()
    // works.
    Engine& engine_;
    const SignedStates& states_;
    std::span<const morvel::DrawnPage> later_;
    bool others_too_;
};

}  // namespace

morvel::ComparerOf signed_pages_comparer(Engine& engine) {
    return [&engine](const SharedBytes& pdf, const std::optional<pdfobj::Password>& password) {
        return [&engine, pdf, password](std::uint64_t length,
                                        std::span<const morvel::DrawnPage> later,
                                        bool others_too) -> std::optional<morvel::PageComparison> {
            try {
                // May run beside the next line. What it throws comes out of before.get(), inside
                // the same try.
                auto before = std::async([&] { return shown_file(engine, pdf, password, length); });
                ShownFile after = shown_file(engine, pdf, password, pdf->size());
                const SignedStates states{pdf, password, length, before.get(), std::move(after)};
                return Comparison(engine, states, later, others_too).run();
            } catch (const std::runtime_error&) {
                return std::nullopt;
            }
        };
    };
}

}  // namespace orvan::pdf

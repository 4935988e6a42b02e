/*
 * Reads many pages in forked copies of the process, a few pages for each question, and puts the
 * answers back in the order of the pages. Each worker thread talks to a copy of its own and
 * replaces it when no answer comes. Small jobs skip the copies and run in the calling process.
 * Failures of processes reach the caller as an AppError with its own text.
 */
#include "pages_apart.h"

#include <algorithm>
#include <memory>
#include <numeric>

#include "base/app_error.h"
#include "base/forked_server.h"
#include "base/packed_values.h"
#include "base/parallel.h"
#include "base/process.h"

namespace orvan::pdf {

namespace {

constexpr std::size_t few_pages = 16;
constexpr std::size_t pages_at_once = 4;
constexpr std::chrono::seconds time_for_pages{60};  // for so many
constexpr std::uint64_t memory_for_pages = std::uint64_t{512} << 20;

std::vector<Bytes> read_here(std::size_t first, std::size_t end,
                             const std::function<Bytes(std::size_t)>& read) {
    std::vector<Bytes> answers;
    for (std::size_t index = first; index < end; ++index)
        answers.push_back(read(index));
    return answers;
}

}  // namespace

std::vector<Bytes> ask_apart(std::size_t count, const char* failure,
                             const std::function<Bytes(std::size_t)>& read) {
    // On this path the limits of time and memory do not apply, and what `read` throws goes
    // straight to the caller.
    if (count <= few_pages) return read_here(0, count, read);
    // Rounded up: 18 pages make 5 parts, the last with 2 pages.
    const std::size_t parts = (count + pages_at_once - 1) / pages_at_once;
    // Runs in the copy. The request holds only the number of the part, since the fork has brought
    // along `count` and all that `read` refers to.
    const auto serve = [&](ByteView request) {
        const std::size_t first = Unpacker(request).take<std::size_t>() * pages_at_once;
        return packed(read_here(first, std::min(first + pages_at_once, count), read));
    };
    try {
        const auto new_copy = [&] {
            return std::make_unique<ForkedServer>(serve, memory_for_pages);
        };
        std::vector<std::unique_ptr<ForkedServer>> copies;
        for (std::size_t i = 0; i < std::min(worker_count(), parts); ++i)
            copies.push_back(new_copy());
        std::vector<Bytes> answers(count);
        run_parallel(parts, [&](std::size_t part, std::size_t worker) {
            std::optional<Bytes> answer;
            while (!(answer = copies[worker]->ask(packed(part), time_for_pages)))
                copies[worker] = new_copy();
            // The number of pages must fit the part, or the move below could run into another
            // part's answers or past the end. Parts fill separate ranges, so the threads need no
            // lock.
            auto pages = Unpacker(*answer).take<std::vector<Bytes>>();
            if (pages.size() != std::min(pages_at_once, count - part * pages_at_once)) {
                throw AppError(failure);
            }
            std::ranges::move(pages,
                              answers.begin() + static_cast<std::ptrdiff_t>(part * pages_at_once));
        });
        return answers;
    } catch (const ProcessError&) {
        throw AppError(failure);
    }
}

std::vector<std::size_t> all_pages(Engine& engine, RequestKind kind,
                                   const std::string& document_id) {
    const int count = engine.request(kind, document_id, [](EngineDocument& document) {
        // A negative count would turn into a huge size below.
        return std::max(document.pdfium().page_count(), 0);
    });
    std::vector<std::size_t> pages(static_cast<std::size_t>(count));
    std::iota(pages.begin(), pages.end(), std::size_t{0});
    return pages;
}

}  // namespace orvan::pdf

#pragma once

#include <cstdint>
#include <functional>
#include <vector>

#include "base/bytes.h"
#include "base/parallel.h"
#include "engine.h"

namespace orvan::pdf {

std::vector<Bytes> ask_apart(std::size_t count, const char* failure,
                             const std::function<Bytes(std::size_t index)>& read);

// For a change that a copy of the process makes (see Engine::change_apart) and that has to read
// many pages: further copies do it side by side. `read` is called for every index below `count` and
// sees everything as it is now; only its answers come back, in order: whatever pack() can pack.
// Throws AppError, with `failure` when a copy crashes or finds no end.
template <typename Read>
auto read_apart(std::size_t count, const char* failure, const Read& read) {
    using Result = std::invoke_result_t<Read, std::size_t>;
    std::vector<Result> results;
    for (Bytes& answer :
         ask_apart(count, failure, [&](std::size_t index) { return packed_answer(read(index)); }))
        results.push_back(unpacked_answer<Result>(std::move(answer)));
    return results;
}

std::vector<std::size_t> all_pages(Engine& engine, RequestKind kind,
                                   const std::string& document_id);

// What copies of the process make of each of these pages, side by side: `work` takes the number of
// the page behind the document, and is otherwise as for Engine::request_apart().
template <typename Work, typename... Arguments>
auto read_pages_apart(Engine& engine, RequestKind kind, const std::string& document_id,
                      const char* failure, const std::vector<std::size_t>& pages, Work,
                      const Arguments&... arguments) {
    using Result = std::invoke_result_t<Work, EngineDocument&, std::size_t, Arguments...>;
    constexpr std::size_t pages_at_once = 4;
    const auto read = [](EngineDocument& document, std::vector<std::size_t> numbers,
                         Arguments... values) {
        std::vector<Result> results;
        for (const std::size_t number : numbers)
            results.push_back(Work()(document, number, values...));
        return results;
    };
    std::vector<Result> all(pages.size());
    run_parallel((pages.size() + pages_at_once - 1) / pages_at_once, [&](std::size_t part, auto) {
        const std::size_t first = part * pages_at_once;
        const std::span own =
            std::span(pages).subspan(first, std::min(pages_at_once, pages.size() - first));
        std::ranges::move(engine.request_apart(kind, document_id, failure, read,
                                               std::vector(own.begin(), own.end()), arguments...),
                          all.begin() + static_cast<std::ptrdiff_t>(first));
    });
    return all;
}

}  // namespace orvan::pdf

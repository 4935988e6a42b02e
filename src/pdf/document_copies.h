#pragma once

#include <atomic>
#include <cstddef>
#include <memory>
#include <mutex>
#include <semaphore>
#include <tuple>
#include <type_traits>
#include <utility>
#include <vector>

#include "base/forked_server.h"
#include "base/packed_values.h"
#include "base/parallel.h"

namespace orvan::pdf {

class EngineDocument;

// Copies of this process that draw and read the pages of one document. What stands on a page is a
// program, and an evil one can run for ever, fill the memory or crash PDFium; here it does so to a
// copy alone, and the engine stays free. Copies are kept for the next page, until the document
// changes.
class DocumentCopies {
  public:
    // One copy, for one request.
    struct Loan {
        std::unique_ptr<ForkedServer> copy;
        std::size_t state = 0;
    };

    // What a request holds while it uses a copy: there is one for each core.
    class Turn {
      public:
        explicit Turn(DocumentCopies& copies) : copies_(copies) { copies_.turns_.acquire(); }
        ~Turn() { copies_.turns_.release(); }
        Turn(const Turn&) = delete;
        Turn& operator=(const Turn&) = delete;

      private:
        DocumentCopies& copies_;
    };

    // That a copy may take for one request.
    static std::uint64_t memory_limit(std::size_t file_size);

    // Engine thread only: one that is free, or a new one of the document as it is now.
    Loan lend(EngineDocument& document);

    void take_back(Loan loan);

    // How many have nothing to do.
    std::size_t idle();

    // The document has been closed: nobody waits for its pages any more.
    void close() { is_closed_ = true; }
    const std::atomic<bool>& is_closed() const { return is_closed_; }

    // All copies go: the document has changed, or others need the room.
    void discard();

  private:
    std::counting_semaphore<> turns_{static_cast<std::ptrdiff_t>(worker_count())};
    std::mutex mutex_;
    std::vector<std::unique_ptr<ForkedServer>> free_;
    std::size_t state_ = 0;
    std::atomic<bool> is_closed_ = false;
};

// Work that copies do: a function without captures, and its arguments as bytes. A copy has the same
// code at the same place, so of the function only its address is sent.
using PageCall = Bytes (*)(EngineDocument& document, Unpacker request);
template <typename Result, typename... Arguments>
using PageWork = Result (*)(EngineDocument& document, Arguments... arguments);

// Bytes are an answer as they are.
template <typename Result>
Bytes packed_answer(Result result) {
    if constexpr (std::is_same_v<Result, Bytes>)
        return result;
    else
        return packed(result);
}
template <typename Result>
Result unpacked_answer(Bytes answer) {
    if constexpr (std::is_same_v<Result, Bytes>)
        return answer;
    else
        return Unpacker(answer).take<Result>();
}

template <typename Result, typename... Arguments>
Bytes call_page_work(EngineDocument& document, Unpacker request) {
    const auto work =
        reinterpret_cast<PageWork<Result, Arguments...>>(request.take<std::uintptr_t>());
    // Braces keep the order in which the arguments are read.
    std::tuple<Arguments...> arguments{request.take<Arguments>()...};
    return packed_answer(std::apply(
        [&](Arguments&... values) { return work(document, std::move(values)...); }, arguments));
}

template <typename Result, typename... Arguments>
Bytes page_request(PageWork<Result, Arguments...> work,
                   const std::type_identity_t<Arguments>&... arguments) {
    const PageCall call = call_page_work<Result, Arguments...>;
    return packed(reinterpret_cast<std::uintptr_t>(call), reinterpret_cast<std::uintptr_t>(work),
                  arguments...);
}

}  // namespace orvan::pdf

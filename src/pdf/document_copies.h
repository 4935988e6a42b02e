#pragma once

#include <algorithm>
#include <array>
#include <atomic>
#include <cstddef>
#include <memory>
#include <mutex>
#include <semaphore>
#include <type_traits>
#include <vector>

#include "base/forked_server.h"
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

// A copy has the same code at the same place, so of a piece of work only the address of its code
// and the values that it has captured are sent.
using PageCall = Bytes (*)(EngineDocument& document, const std::uint8_t* captured);

template <typename Work>
Bytes call_page_work(EngineDocument& document, const std::uint8_t* captured) {
    alignas(Work) std::array<std::uint8_t, sizeof(Work)> work;
    std::copy_n(captured, sizeof(Work), work.begin());
    return (*reinterpret_cast<const Work*>(work.data()))(document);
}

template <typename Work>
Bytes page_request(const Work& work) {
    static_assert(std::is_trivially_copyable_v<Work>, "captures plain values only");
    const PageCall call = call_page_work<Work>;
    Bytes request;
    append(request, ByteView(reinterpret_cast<const std::uint8_t*>(&call), sizeof call));
    append(request, ByteView(reinterpret_cast<const std::uint8_t*>(&work), sizeof work));
    return request;
}

}  // namespace orvan::pdf

#pragma once

#include <atomic>
#include <cstddef>
#include <functional>

namespace orvan {

// Most changes read little of what the pages draw, and then the thread that all documents wait for
// does so itself (see MainProcess): that is faster than any copy of the process. While a short
// reading lasts, all that its thread unpacks of a document counts. Soon there is an end to it, and
// whoever began it leaves the work to a copy.
class ShortReading {
  public:
    ShortReading();  // on this thread, for as long as it exists
    ~ShortReading();
    ShortReading(const ShortReading&) = delete;
    ShortReading& operator=(const ShortReading&) = delete;

    // Does the work on this thread. False when there was no end to it in time: then nothing that it
    // has made is of any use, and a copy has to do it anew. Throws what the work throws.
    static bool suffices_for(const std::function<void()>& work);

    // Then nothing that was made meanwhile is of any use.
    bool was_too_long() const { return left_ == 0; }

    // Another thread does a part of the work.
    class Help {
      public:
        explicit Help(ShortReading* reading);  // none: it may take its time
        ~Help();
        Help(const Help&) = delete;
        Help& operator=(const Help&) = delete;
    };

    // The one of the calling thread; null when it may take its time.
    static ShortReading* current();

    // How much may still be unpacked.
    static std::size_t left();

    // For whoever has unpacked something, or done as much work. Throws std::runtime_error when the
    // reading is at its end.
    static void count(std::size_t size);

  private:
    std::atomic<std::size_t> left_;
};

}  // namespace orvan

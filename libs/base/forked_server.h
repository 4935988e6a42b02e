#pragma once

#include <atomic>
#include <chrono>
#include <functional>
#include <optional>

#include "bytes.h"
#include "child.h"

namespace orvan {

// A copy of this process that answers requests: for work that an evil file can keep busy for ever,
// make fill the memory, or crash. The copy sees everything as it is when it is made, and what it
// does to it stays with it; only its answers come back. It ends when this goes, with this process,
// and by itself when it has had nothing to do for a while. See Confinement for what it can't do.
class ForkedServer {
  public:
    // That a copy can ever take. Enough for the largest picture that is ever drawn.
    static constexpr std::uint64_t most_memory = std::uint64_t{4} << 30;

    // Of the process's threads only the calling one is copied, so `serve` must not need another,
    // nor a lock that one of them may hold. Where it starts threads, these get the stacks that the
    // others had: it may then refer to nothing there. The C library's own locks are free in the
    // copy, and so are those of the address sanitizer in a build with it. Each request may take
    // `memory_limit` more than the copy has when it begins.
    // Throws ProcessError.
    explicit ForkedServer(const std::function<Bytes(ByteView request)>& serve,
                          std::uint64_t memory_limit = most_memory);
    ~ForkedServer();

    // What `serve` answers; none when the copy had ended before, or had to leave its memory to
    // others (see CopyMemory): then a new one can be asked. Throws AppError with the text and kind
    // of what `serve` has thrown, and ProcessError when no answer came: TimedOut when it took more
    // processor time than `limit`, or took none for as long, Wait when the copy has crashed.
    // Cancelled when the flag was set. It is of no further use then. Whatever `serve` tells on the
    // way goes to `on_news`, and the time for the rest begins anew.
    std::optional<Bytes> ask(ByteView request, std::chrono::seconds limit,
                             const std::atomic<bool>* cancelled = nullptr,
                             const std::function<void(ByteView news)>& on_news = {});

    // For `serve`, on its own thread: how far it has come. Only in a copy, to whom `on_news` was
    // given.
    static void tell(ByteView news);

    // For `serve`: the running request has a good reason to take this much more. Does nothing
    // outside of a copy.
    static void allow_memory(std::uint64_t size);

    // Whether this process is a copy.
    static bool is_here();

  private:
    class Watch;

    // False when the copy has gone.
    bool receive(void* data, std::size_t size, Watch& watch);

    void take_shared(Bytes& answer);

    int shared_memory_;  // for large answers
    int connection_;
    Child child_;
};

}  // namespace orvan

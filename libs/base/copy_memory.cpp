/*
 * Keeps a list of the running requests and what memory each has taken, and decides from it which
 * may go on. The constructor enters a request, may_go_on() updates its share, and the destructor
 * removes it and wakes those in wait_for_room(). One mutex guards the list and each `taken_`.
 */
#include "copy_memory.h"

#include <unistd.h>

#include <algorithm>
#include <condition_variable>
#include <fstream>
#include <mutex>
#include <string>
#include <vector>

namespace orvan {

namespace {

constexpr std::uint64_t room_for_all = std::uint64_t{400} << 20;

struct Requests {
    std::mutex mutex;
    std::condition_variable one_has_ended;
    std::vector<const CopyMemory*> running;  // the oldest first
};

// Never destroyed: threads may still ask when the process ends.
Requests* requests = new Requests;

// In bytes, without shared pages. Gives 0 if the process is gone or its numbers can't be read.
std::uint64_t memory_of(pid_t process) {
    std::uint64_t total = 0, resident = 0, shared = 0;
    std::ifstream pages("/proc/" + std::to_string(process) + "/statm");
    if (!(pages >> total >> resident >> shared) || resident < shared) return 0;
    return (resident - shared) * static_cast<std::uint64_t>(::sysconf(_SC_PAGESIZE));
}

}  // namespace

CopyMemory::CopyMemory(pid_t copy) : copy_(copy), before_(memory_of(copy)) {
    const std::lock_guard lock(requests->mutex);
    requests->running.push_back(this);
}

CopyMemory::~CopyMemory() {
    {
        const std::lock_guard lock(requests->mutex);
        std::erase(requests->running, this);
    }
    requests->one_has_ended.notify_all();
}

void CopyMemory::begin_anew() {
    // Another thread may have held the old mutex when the copy was made, and nobody would release
    // it there. So the old object is left alone, not even destroyed.
    requests = new Requests;
}

// The caller must hold the mutex. The list is in order of age, so the search can stop at this
// request.
bool CopyMemory::is_after_a_large_one() const {
    for (const CopyMemory* other : requests->running) {
        if (other == this) return false;
        if (other->taken_ > small_share) return true;
    }
    return false;
}

bool CopyMemory::may_go_on() {
    const std::uint64_t now = memory_of(copy_);
    const std::lock_guard lock(requests->mutex);
    taken_ = now > before_ ? now - before_ : 0;
    if (taken_ <= small_share) return true;
    std::uint64_t sum = 0;
    for (const CopyMemory* request : requests->running)
        sum += request->taken_;
    // With 300 MiB in the oldest request and 150 in the next, the sum exceeds 400: the second gets
    // false, the oldest goes on.
    return sum <= room_for_all || !is_after_a_large_one();
}

void CopyMemory::wait_for_room() {
    std::unique_lock lock(requests->mutex);
    taken_ = 0;
    requests->one_has_ended.wait(lock, [this] { return !is_after_a_large_one(); });
}

}  // namespace orvan

#pragma once

#include <chrono>
#include <condition_variable>
#include <cstddef>
#include <deque>
#include <functional>
#include <mutex>

namespace orvan::commands {

// Threads for work that mostly waits: for the engine, a disk, a device, another program. One is
// started whenever none is free, since what a command waits for may itself need a thread; unused
// ones end after a while.
class WorkerPool {
  public:
    WorkerPool() = default;
    ~WorkerPool();  // runs everything that was posted
    WorkerPool(const WorkerPool&) = delete;
    WorkerPool& operator=(const WorkerPool&) = delete;

    void post(std::function<void()> task);  // which does not throw

  private:
    static constexpr std::size_t max_threads = 128;
    static constexpr std::chrono::seconds idle_limit{5};

    void work();

    std::mutex mutex_;
    std::condition_variable wake_;
    std::condition_variable all_ended_;
    std::deque<std::function<void()>> tasks_;
    std::size_t threads_ = 0;
    std::size_t idle_ = 0;
    bool stopping_ = false;
};

}  // namespace orvan::commands

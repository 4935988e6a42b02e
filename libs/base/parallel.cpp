/*
 * Spreads numbered jobs over threads that draw the next index from one atomic counter, so a slow
 * job holds up only its own thread. Workers count finished jobs under a mutex, and the calling
 * thread waits for that count to grow. It returns or throws only once the threads are joined.
 */
#include "parallel.h"

#include <algorithm>
#include <atomic>
#include <condition_variable>
#include <exception>
#include <mutex>
#include <thread>
#include <utility>
#include <vector>

namespace orvan {

namespace {

// The system reads a file for each answer.
const std::size_t cores = std::max(1u, std::thread::hardware_concurrency());

}  // namespace

std::size_t worker_count() {
    return cores;
}

void run_parallel(std::size_t count,
                  const std::function<void(std::size_t index, std::size_t worker)>& job,
                  const std::function<void()>& step) {
    std::mutex mutex;
    std::condition_variable changed;
    std::size_t done = 0;
    std::size_t working = std::min(worker_count(), count);
    std::exception_ptr failure;
    std::atomic<std::size_t> next{0};

    const auto work = [&](std::size_t worker) {
        try {
            for (std::size_t index; (index = next++) < count;) {
                job(index, worker);
                const std::lock_guard lock(mutex);
                ++done;
                changed.notify_one();
            }
        } catch (...) {
            const std::lock_guard lock(mutex);
            if (!failure) failure = std::current_exception();
            // The others finish the job they are in and then find no index below count.
            next = count;
        }
        const std::lock_guard lock(mutex);
        --working;
        changed.notify_one();
    };

    // Declared after what the threads refer to, so that an early exit, as when step throws, joins
    // them before that is gone.
    std::vector<std::jthread> threads;
    for (std::size_t worker = 0; worker < std::min(worker_count(), count); ++worker) {
        threads.emplace_back(work, worker);
    }
    std::size_t told = 0;
    for (std::unique_lock lock(mutex); working > 0 || told < done;) {
        changed.wait(lock, [&] { return working == 0 || told < done; });
        // Several jobs may end between two looks: with done at 5 and told at 2, step runs three
        // times, outside the lock so that workers can go on.
        const std::size_t news = done - std::exchange(told, done);
        lock.unlock();
        for (std::size_t i = 0; i < news; ++i)
            step();
        lock.lock();
    }
    threads.clear();
    if (failure) std::rethrow_exception(failure);
}

}  // namespace orvan

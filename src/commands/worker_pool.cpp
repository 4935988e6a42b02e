/*
 * Runs posted tasks on detached threads, started on demand and ended when idle for idle_limit.
 * post queues a task and wakes or starts a thread, work takes tasks from the front, and the
 * destructor waits until the last thread has left. mutex_ guards the queue and the counters and is
 * released while a task runs.
 */
#include "worker_pool.h"

#include <system_error>
#include <thread>

namespace orvan::commands {

WorkerPool::~WorkerPool() {
    std::unique_lock lock(mutex_);
    stopping_ = true;
    wake_.notify_all();
    all_ended_.wait(lock, [this] { return threads_ == 0; });
}

void WorkerPool::post(std::function<void()> task) {
    std::unique_lock lock(mutex_);
    tasks_.push_back(std::move(task));
    // With one thread idle and two tasks queued, another thread is started, as the idle one can
    // take only one.
    if (tasks_.size() <= idle_ || threads_ == max_threads) {
        wake_.notify_one();
        return;
    }
    try {
        std::thread([this] { work(); }).detach();
        ++threads_;
    } catch (const std::system_error&) {
        // The system has no thread left: the running ones will come to this task, or it runs here.
        if (threads_ > 0) return;
        task = std::move(tasks_.back());
        tasks_.pop_back();
        lock.unlock();
        task();
    }
}

void WorkerPool::work() {
    std::unique_lock lock(mutex_);
    for (;;) {
        ++idle_;
        const bool woken =
            wake_.wait_for(lock, idle_limit, [this] { return stopping_ || !tasks_.empty(); });
        --idle_;
        if (tasks_.empty() && (stopping_ || !woken)) break;
        std::function<void()> task = std::move(tasks_.front());
        tasks_.pop_front();
        lock.unlock();
        task();
        // Destroys what the task captured while the lock is still free, so that a destructor may
        // post.
        task = nullptr;
        lock.lock();
    }
    if (--threads_ == 0) all_ended_.notify_all();
}

}  // namespace orvan::commands

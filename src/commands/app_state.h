#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <mutex>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "pdf/engine.h"

namespace orvan::commands {

// A value behind its own lock. with() holds the lock for one short step: no engine request, file
// or network work inside.
template <typename T>
class Guarded {
  public:
    template <typename Step>
    auto with(Step step) {
        const std::lock_guard lock(mutex_);
        return step(value_);
    }

  private:
    std::mutex mutex_;
    T value_;
};

using CancelFlag = std::shared_ptr<std::atomic<bool>>;

// The cancel flags of running jobs by job id. Jobs look at their flag where they can stop.
class JobRegistry {
  public:
    CancelFlag start(std::uint64_t job_id);
    void finish(std::uint64_t job_id);
    bool cancel(std::uint64_t job_id);  // false: no such job

  private:
    Guarded<std::unordered_map<std::uint64_t, CancelFlag>> flags_;
};

// Everything that outlives a single command. One for the life of the process.
struct AppState {
    Guarded<std::unordered_map<std::string, std::string>> docs;  // document id to file path
    Guarded<std::unordered_set<std::string>> print_docs;
    Guarded<std::vector<std::string>> pending_open;
    Guarded<std::vector<std::string>> pending_print_capture;
    Guarded<std::unordered_set<std::string>> open_cancels;  // the opIds that are to stop
    JobRegistry ocr_jobs;

    // Last, so that it stops first: its requests may still use the registries.
    pdf::Engine engine;
};

}  // namespace orvan::commands

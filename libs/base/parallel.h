#pragma once

#include <cstddef>
#include <functional>

namespace orvan {

// How many threads run_parallel() uses at the most: one for each core.
std::size_t worker_count();

// Calls `job(index, worker)` for every index below `count`, on all cores; `worker` is below
// worker_count() and tells threads apart. `step` is called on the calling thread as jobs get done.
// The first exception of a job ends the work and comes out here.
void run_parallel(
    std::size_t count, const std::function<void(std::size_t index, std::size_t worker)>& job,
    const std::function<void()>& step = [] {});

}  // namespace orvan

/*
 * Gives each started job a shared flag and keeps it by id until the job is finished, so that
 * others can set it.
 */
#include "app_state.h"

namespace orvan::commands {

CancelFlag JobRegistry::start(std::uint64_t job_id) {
    auto flag = std::make_shared<std::atomic<bool>>(false);
    // A second start under the same id replaces the entry; the earlier flag can then no longer be
    // set from here.
    flags_.with([&](auto& flags) { flags.insert_or_assign(job_id, flag); });
    return flag;
}

void JobRegistry::finish(std::uint64_t job_id) {
    flags_.with([&](auto& flags) { flags.erase(job_id); });
}

bool JobRegistry::cancel(std::uint64_t job_id) {
    return flags_.with([&](auto& flags) {
        const auto entry = flags.find(job_id);
        if (entry == flags.end()) return false;
        entry->second->store(true, std::memory_order_relaxed);
        return true;
    });
}

void JobRegistry::cancel_all() {
    flags_.with([](auto& flags) {
        for (const auto& [id, flag] : flags)
            flag->store(true, std::memory_order_relaxed);
    });
}

}  // namespace orvan::commands

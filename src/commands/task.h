#pragma once

#include <string>

#include "base/app_error.h"
#include "base/short_reading.h"
#include "command.h"

namespace orvan::commands {

// Long work that writes its answer. What goes wrong without words for the user is told behind
// `failure`.
template <typename Work>
Answer run_task(const char* failure, Work work) {
    JsonWriter json;
    try {
        work(json);
    } catch (const AppError&) {
        throw;
    } catch (const std::exception& error) {
        throw AppError(std::string(failure) + error.what());
    }
    return json_answer(json);
}

// Pages take along what they draw. Where that is much to read, a copy of the process does it. The
// object model's words are not for the user, who gets `failure`.
template <typename Copy, typename... Outputs>
void copy_pages(AppState& state, const pdf::FileWork& file, Copy copy, Outputs&... outputs) {
    const auto work = [&] {
        try {
            copy();
        } catch (const AppError&) {
            throw;
        } catch (const std::exception&) {
            throw AppError(file.failure);
        }
    };
    if (!ShortReading::suffices_for(work)) state.engine.work_apart(file, work, outputs...);
}

// A job that can be cancelled by its number for as long as this object lives.
class NumberedJob {
  public:
    NumberedJob(JobRegistry& jobs, std::atomic<std::uint64_t>& next_id)
        : jobs_(jobs), id_(next_id++), flag_(jobs_.start(id_)) {}
    ~NumberedJob() { jobs_.finish(id_); }
    NumberedJob(const NumberedJob&) = delete;
    NumberedJob& operator=(const NumberedJob&) = delete;

    std::uint64_t id() const { return id_; }
    const std::atomic<bool>& is_cancelled() const { return *flag_; }

  private:
    JobRegistry& jobs_;
    const std::uint64_t id_;
    const CancelFlag flag_;
};

}  // namespace orvan::commands

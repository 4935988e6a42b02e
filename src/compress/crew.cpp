/*
 * Runs jobs on parallel workers over one file; each worker's document is opened from the same
 * bytes when its first job arrives.
 */
#include "crew.h"

#include "base/parallel.h"

namespace orvan::compress {

Crew::Crew(SharedBytes file, std::optional<std::string> password)
    : file_(std::move(file)), password_(std::move(password)), documents_(worker_count()) {}

const pdfobj::Document& Crew::document(std::size_t worker) {
    // A worker uses only its own slot, so opening the document here takes no lock.
    std::optional<pdfobj::Document>& own = documents_[worker];
    if (!own) {
        own = pdfobj::Document::open(file_,
                                     {.password = password_, .leave_attachments_locked = true});
    }
    return *own;
}

void Crew::run(std::size_t count, const Job& job, const std::function<void()>& step) {
    run_parallel(
        count, [&](std::size_t index, std::size_t worker) { job(document(worker), index, worker); },
        step);
}

}  // namespace orvan::compress

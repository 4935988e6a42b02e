#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "pdfobj/document.h"

namespace orvan::compress {

// Threads that work on one file side by side. QPDF serves one thread at a time, so each reads the
// file through a document of its own; objects are told apart by their ids.
class Crew {
  public:
    Crew(SharedBytes file, std::optional<std::string> password);

    std::size_t size() const { return documents_.size(); }

    using Job = std::function<void(const pdfobj::Document& document, std::size_t index,
                                   std::size_t worker)>;
    // Calls the job for every index below `count`, and `step` on the calling thread as they get
    // done. The first exception of a job ends the work and comes out here.
    void run(std::size_t count, const Job& job, const std::function<void()>& step);

  private:
    const pdfobj::Document& document(std::size_t worker);

    SharedBytes file_;
    std::optional<std::string> password_;
    std::vector<std::optional<pdfobj::Document>> documents_;  // one for each worker
};

}  // namespace orvan::compress

#pragma once

#include <filesystem>
#include <memory>
#include <mutex>

#include "base/http.h"
#include "trust_list.h"

namespace orvan::trust {

// The national trusted list: in memory, in two files of a folder, or else from its address.
class TrustListCache {
  public:
    // What comes from the folder is verified like a download. Callers wait for one another, so that
    // the list is loaded once. Throws AppError.
    std::shared_ptr<const TrustListSnapshot> ensure_verified(const std::filesystem::path& folder,
                                                             morvel::UtcTime now,
                                                             HttpClient& network);

  private:
    std::mutex mutex_;
    std::shared_ptr<const TrustListSnapshot> latest_;
};

}  // namespace orvan::trust

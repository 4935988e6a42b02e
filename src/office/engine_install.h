#pragma once

#include <atomic>
#include <cstdint>
#include <filesystem>
#include <functional>
#include <optional>

#include "base/descriptor.h"
#include "engine.h"

namespace orvan::office {

// Keeps installs apart, those of other processes too, and ends with its process. Throws AppError
// when one is under way.
class InstallLock {
  public:
    explicit InstallLock(const std::filesystem::path& engine_folder);

    const std::filesystem::path& engine_folder() const { return engine_folder_; }

  private:
    std::filesystem::path engine_folder_;
    std::optional<Descriptor> locked_;
};

struct InstallStep {
    enum Stage { Downloading, Verifying, Installing };
    Stage stage;
    std::uint64_t received = 0;  // these two while downloading
    std::uint64_t total = 0;     // 0 while unknown

    std::string to_json() const;
};

// Fetches the engine on offer, puts it in place of the former and starts it once. Cancelling ends
// the download; what follows runs to its end. Throws AppError.
EngineStatus install_engine(const InstallLock& lock, const std::atomic<bool>& cancelled,
                            const std::function<void(const InstallStep&)>& on_step);

}  // namespace orvan::office

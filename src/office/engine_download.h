#pragma once

#include <atomic>
#include <cstdint>
#include <filesystem>
#include <functional>
#include <string>

namespace orvan::office {

// What the server of components offers for this machine.
struct EngineOffer {
    std::string version;
    std::string url;     // of the archive
    std::string sha256;  // of the archive, in hexadecimal
    std::uint64_t size = 0;
};

// Throws AppError, also when no server is set.
EngineOffer fetch_engine_offer();

using OnDownload = std::function<void(std::uint64_t received, std::uint64_t total)>;

// Downloads the archive to a new file and checks its digest. `total` is 0 while unknown;
// `on_verifying` is called between the two. Throws AppError, and then there is no file.
void download_engine(const EngineOffer& offer, const std::filesystem::path& path,
                     const std::atomic<bool>& cancelled, const OnDownload& on_download,
                     const std::function<void()>& on_verifying);

}  // namespace orvan::office

#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <nlohmann/json_fwd.hpp>
#include <optional>
#include <string>

#include "base/http.h"

namespace orvan::app {

// Build settings, see CMakeLists.txt. Both are empty in a build without updates.
struct UpdateSource {
    std::string manifest;  // HTTPS address
    std::string key;       // base64 of the public key's file

    bool is_set_up() const { return !manifest.empty() && !key.empty(); }
};

UpdateSource update_source();

// A newer version of the program, as the manifest describes it in JSON:
//
//     {"version": "1.2.3", "notes": "What is new", "url": "https://...", "signature": "..."}
//
// The signature is the base64 of the file that
//
//     minisign -S -m orvanpdf.deb -t "OrvanPDF 1.2.3"
//
// writes. Its signed comment ties the package to the version that the user is shown: an older
// package, although signed too, cannot pass for a new one.
struct Update {
    std::string version;
    std::string notes;
    std::string url;
    std::string signature;

    static Update from_json(const nlohmann::json& record);
    std::string to_json() const;
};

// Finds and fetches updates. Every function throws AppError, and nothing unverified leaves it.
class Updates {
  public:
    using OnProgress = std::function<void(std::uint64_t received, std::uint64_t total)>;

    Updates(UpdateSource source, std::string running_version, HttpClient& http)
        : source_(std::move(source)), running_version_(std::move(running_version)), http_(http) {}

    // None when the running version is the newest.
    std::optional<Update> find() const;

    // The package of an update that find() has answered.
    Bytes download(const Update& update, const OnProgress& on_progress) const;

  private:
    Bytes fetch(HttpRequest request) const;

    UpdateSource source_;
    std::string running_version_;
    HttpClient& http_;
};

// Puts the package into a folder that only the user can read, in place of earlier ones. Answers its
// path. Throws FileError.
std::filesystem::path keep_package(const std::filesystem::path& folder, const std::string& version,
                                   ByteView package);

}  // namespace orvan::app

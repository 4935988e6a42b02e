/*
 * Runs a whole install under a lock on the engine folder: fetch the offer, download, unpack, start
 * the engine once, read the status back. InstallLock has to be made first; install_engine takes it
 * as a parameter and gets the folder from it. Progress goes to the caller as InstallStep values,
 * which can be turned into JSON. The archive is deleted after unpacking, and an engine that fails
 * its start is removed together with the marker.
 */
#include "engine_install.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include "base/app_error.h"
#include "base/file.h"
#include "base/json_writer.h"
#include "base/system_text.h"
#include "base/uuid.h"
#include "engine_archive.h"
#include "engine_download.h"
#include "engine_run.h"

namespace orvan::office {

namespace fs = std::filesystem;

namespace {

constexpr std::string_view download_prefix = ".download-";
constexpr const char* unhealthy = "The conversion engine failed its health check.";

// Asking for the version makes the program load and exit without a document. A ProcessError gives
// the plain message, an unsuccessful exit adds the engine's last complaint.
void check_health(const fs::path& version_folder) {
    ProcessOutput output;
    try {
        output = run_engine(version_folder / program_in_engine, {"--headless", "--version"},
                            "orvanpdf-office-hc-", std::chrono::seconds(60));
    } catch (const ProcessError&) {
        throw AppError(unhealthy);
    }
    if (output.success) return;
    throw AppError("The conversion engine failed its health check: " +
                   last_complaint(output.stderr_text).value_or("unknown error"));
}

// The marker goes too, as it already names the version deleted here. Errors are ignored so that
// the caller can rethrow the failed health check itself.
void discard_failed_install(const fs::path& engine_folder, const std::string& version) {
    std::error_code ignored;
    fs::remove_all(engine_folder / version, ignored);
    fs::remove(engine_folder / marker_name, ignored);
}

// Of installs that were killed.
void remove_broken_downloads(const fs::path& engine_folder) {
    std::error_code ignored;
    // If the folder cannot be read, the iterator equals the end and the loop does nothing.
    for (const fs::path& path : fs::directory_iterator(engine_folder, ignored)) {
        if (path.filename().string().starts_with(download_prefix)) fs::remove(path, ignored);
    }
}

}  // namespace

InstallLock::InstallLock(const fs::path& engine_folder) : engine_folder_(engine_folder) {
    std::error_code error;
    fs::create_directories(engine_folder, error);
    if (error) {
        throw AppError("Could not create the engine folder: " + system_text(error.value()));
    }
    try {
        locked_.emplace(engine_folder, O_RDONLY | O_DIRECTORY);
    } catch (const FileError& unusable) {
        throw AppError(std::string("Could not create the engine folder: ") + unusable.what());
    }
    // The lock is on the folder itself, so there is no lock file to go stale. LOCK_NB makes a
    // second install fail at once instead of waiting.
    if (::flock(locked_->get(), LOCK_EX | LOCK_NB) != 0) {
        throw AppError("An engine install is already in progress.");
    }
    // Must follow the lock: before it, this could delete the download of an install still running.
    remove_broken_downloads(engine_folder);
}

std::string InstallStep::to_json() const {
    JsonWriter json;
    // In the order of InstallStep::Stage, whose value is the index; a new stage needs its name at
    // the same position.
    constexpr const char* names[] = {"downloading", "verifying", "installing"};
    json.begin_object().key("stage").value(names[stage]);
    if (stage == Downloading) json.key("bytes").value(received).key("total").value(total);
    return json.end_object().text();
}

EngineStatus install_engine(const InstallLock& lock, const std::atomic<bool>& cancelled,
                            const std::function<void(const InstallStep&)>& on_step) {
    const fs::path& folder = lock.engine_folder();
    const EngineOffer offer = fetch_engine_offer();
    // The prefix lets the next InstallLock find the file if this process is killed.
    const fs::path archive = folder / (std::string(download_prefix) + random_uuid() + ".tar.gz");
    download_engine(
        offer, archive, cancelled,
        [&](std::uint64_t received, std::uint64_t total) {
            on_step({InstallStep::Downloading, received, total});
        },
        [&] { on_step({InstallStep::Verifying}); });

    on_step({InstallStep::Installing});
    try {
        unpack_component(folder, archive, offer.version);
    } catch (...) {
        ::unlink(archive.c_str());
        throw;
    }
    ::unlink(archive.c_str());
    try {
        // The engine is started from its final folder, so by now the marker names it and a former
        // folder of the same version is gone.
        check_health(folder / offer.version);
    } catch (...) {
        discard_failed_install(folder, offer.version);
        throw;
    }
    return installed_engine_status(folder);
}

}  // namespace orvan::office

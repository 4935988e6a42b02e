#pragma once

#include <sys/types.h>

#include <atomic>
#include <cstdint>
#include <filesystem>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "base/bytes.h"
#include "base/work_folder.h"
#include "card/module_cache.h"
#include "cert/certificate_store.h"
#include "pdf/engine.h"
#include "platform/platform.h"
#include "portal_signing/prepared_signing.h"
#include "scan/sane_scanners.h"
#include "scan/scanner_service.h"
#include "trust/trust_list_cache.h"

namespace orvan::commands {

// A value behind its own lock. with() holds the lock for one short step: no engine request, file
// or network work inside.
template <typename T>
class Guarded {
  public:
    template <typename Step>
    auto with(Step step) {
        const std::lock_guard lock(mutex_);
        return step(value_);
    }

  private:
    std::mutex mutex_;
    T value_;
};

using CancelFlag = std::shared_ptr<std::atomic<bool>>;

// The cancel flags of running jobs by job id. Jobs look at their flag where they can stop.
class JobRegistry {
  public:
    CancelFlag start(std::uint64_t job_id);
    void finish(std::uint64_t job_id);
    bool cancel(std::uint64_t job_id);  // false: no such job
    void cancel_all();

  private:
    Guarded<std::unordered_map<std::uint64_t, CancelFlag>> flags_;
};

// Jobs of the office engine. A conversion takes its id from next_job_id; queue makes conversions
// run one after the other.
struct OfficeState {
    Guarded<CancelFlag> install_cancel;  // null: no install is running
    std::mutex queue;
    JobRegistry jobs;
    std::atomic<std::uint64_t> next_job_id{0};
};

// Tells a file on the disk from another one in its place, and from itself after a change.
struct FileMark {
    dev_t device = 0;
    ino_t number = 0;
    off_t size = 0;
    std::int64_t changed_ns = 0;  // in whatever way: contents, rights or name

    static std::optional<FileMark> of(const std::filesystem::path& path);  // none: no such file
    bool operator==(const FileMark&) const = default;
};

// A file as it was when a document was read from it or written to it.
struct KnownFile {
    std::optional<FileMark> mark;
    std::weak_ptr<const Bytes> contents;  // as long as the document itself needs them
};

// The files of one document by path: it may have been saved under several names.
using KnownFiles = std::unordered_map<std::string, KnownFile>;

// Whether something else stands at `path` now. When only the file's mark is another one, as after a
// change of rights, the contents decide.
bool is_replaced(const KnownFile& file, const std::filesystem::path& path);

// Everything that outlives a single command. One for the life of the process.
struct AppState {
    explicit AppState(platform::Platform& system) : platform(system) {}
    ~AppState();  // deletes the files of copies for printing that are still open

    platform::Platform& platform;
    Guarded<std::unordered_map<std::string, std::string>> docs;        // document id to file path
    Guarded<std::unordered_map<std::string, KnownFiles>> known_files;  // by document id
    Guarded<std::unordered_map<std::string, std::unique_ptr<InUse>>> print_docs;  // by id
    Guarded<std::vector<std::string>> pending_open;
    Guarded<std::vector<std::string>> pending_print_capture;
    Guarded<std::unordered_set<std::string>> open_cancels;  // the opIds that are to stop
    JobRegistry ocr_jobs;
    std::atomic<std::uint64_t> next_ocr_job{1};
    OfficeState office;
    Guarded<CancelFlag> web_capture;  // null: none is running
    scan::ScannerService scanners{scan::make_sane_scanners()};
    card::Pkcs11ModuleCache card_modules;
    cert::CertificateStore certs;
    portal_signing::PreparedSigningStore prepared_signing;
    trust::TrustListCache trust_list;

    // Last, so that it stops first: its requests may still use the registries.
    pdf::Engine engine;
};

}  // namespace orvan::commands

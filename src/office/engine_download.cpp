/*
 * Asks the component server which engine it offers for this platform, and downloads that archive
 * to a file. The manifest is fetched, parsed strictly and reduced to one EngineOffer, whose
 * address and digest then drive the download. The body goes to disk piece by piece, and the
 * finished file is read again for its SHA-256. A guard deletes the file unless the digest matched.
 * HTTP, file and manifest errors are turned into AppError with a text that tells the step.
 */
#include "engine_download.h"

#include <fcntl.h>
#include <openssl/evp.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <memory>
#include <nlohmann/json.hpp>

#include "base/app_error.h"
#include "base/descriptor.h"
#include "base/file.h"
#include "base/http.h"
#include "base/json_values.h"
#include "base/program_location.h"
#include "base/unicode.h"
#include "engine.h"

namespace orvan::office {

namespace {

using namespace std::chrono_literals;

#if defined(__aarch64__)
// The key under which the manifest lists the build for this machine; read_offer compares it letter
// by letter.
constexpr const char* platform_key = "aarch64-unknown-linux-gnu";
#else
constexpr const char* platform_key = "x86_64-unknown-linux-gnu";
#endif

constexpr std::chrono::seconds connect_timeout = 30s;
// One MiB, the least progress between two reports, except for the last one.
constexpr std::uint64_t report_step = 1 << 20;
constexpr const char* unreachable = "Could not reach the component server: ";

// For trying things out: such an address never leaves the machine.
bool is_on_this_machine(std::string_view address) {
    constexpr std::string_view scheme = "http://";
    if (!address.starts_with(scheme)) return false;
    address.remove_prefix(scheme.size());
    address = address.substr(0, address.find('/'));
    // Without a colon find gives npos, for which substr would throw; the size gives an empty port
    // instead.
    const std::size_t colon = std::min(address.find(':'), address.size());
    const std::string_view host = address.substr(0, colon);
    const std::string_view port = address.substr(colon);
    return (host == "127.0.0.1" || host == "localhost") &&
           (port.empty() || parse_number<std::uint16_t>(port.substr(1)));
}

HttpRequest offer_request() {
    std::string server =
        environment_text("ORVANPDF_OFFICE_ENGINE_URL").value_or(ORVANPDF_OFFICE_ENGINE_URL);
    // An empty variable counts as set and does not fall back to the built-in address, so it ends
    // here too. The NoServer code lets callers tell this from a server that does not answer.
    if (server.empty()) {
        throw AppError(unreachable + std::string("no server is set"), AppError::NoServer);
    }
    if (server.ends_with('/')) server.pop_back();
    // Plain HTTP is accepted for an address on this machine alone, and then without redirects,
    // which could lead to another one.
    const bool is_local = is_on_this_machine(server);
    return {.url = server + "/components/office-engine.json",
            .timeout = 60s,
            .max_redirects = is_local ? 0 : 10,
            .https_only = !is_local,
            .connect_timeout = connect_timeout};
}

Bytes fetch_manifest() {
    const HttpRequest request = offer_request();
    try {
        HttpResponse response = http_exchange(request);
        if (response.status < 400) return std::move(response.body);
        throw AppError(unreachable + http_status_text(response.status));
    } catch (const HttpError& error) {
        throw AppError(std::string(unreachable) + error.what());
    }
}

// Every platform's entry is read: one that does not fit makes the whole manifest doubtful.
std::optional<EngineOffer> read_offer(const nlohmann::json& manifest) {
    // Stays empty when the manifest is sound but has no build for this platform.
    // fetch_engine_offer gives that its own message, apart from an invalid manifest, which throws
    // ValueError.
    std::optional<EngineOffer> offer;
    const std::string& version = read_text(required_member(manifest, "version"));
    if (!is_version_name(version)) throw ValueError("the version is no plain name");
    const nlohmann::json& platforms = required_member(manifest, "platforms");
    if (!platforms.is_object()) refuse_type(platforms, "a map");
    for (const auto& [key, entry] : platforms.items()) {
        EngineOffer found{version, read_text(required_member(entry, "url")),
                          read_text(required_member(entry, "sha256")),
                          read_u64(required_member(entry, "size"))};
        if (key == platform_key) offer = std::move(found);
    }
    return offer;
}

// Deletes the file at the end of its scope, on exceptions too, unless keep() was called before.
class RemovedUnlessKept {
  public:
    explicit RemovedUnlessKept(const std::filesystem::path& path) : path_(path) {}
    ~RemovedUnlessKept() {
        if (!is_kept_) ::unlink(path_.c_str());
    }
    RemovedUnlessKept(const RemovedUnlessKept&) = delete;
    RemovedUnlessKept& operator=(const RemovedUnlessKept&) = delete;
    void keep() { is_kept_ = true; }

  private:
    // A reference, so the path must outlive this object; download_engine passes its own parameter.
    const std::filesystem::path& path_;
    bool is_kept_ = false;
};

void download(const std::string& url, const Descriptor& file, const std::atomic<bool>& cancelled,
              const OnDownload& on_download) {
    std::uint64_t received = 0;
    std::uint64_t reported = 0;
    HttpRequest request{.url = url, .cancelled = &cancelled, .connect_timeout = connect_timeout};
    request.longest_pause = 30s;
    request.on_body = [&](ByteView piece, std::uint64_t total) {
        file.write_all(piece);
        received += piece.size();
        // With a total of 2.5 MiB there is a report after about 1 MiB, after about 2 and at the
        // very end. While the total is unknown it is 0, which `received` does not equal once data
        // has come, so the steps alone count.
        if (received - reported < report_step && received != total) return;
        reported = received;
        on_download(received, total);
    };
    try {
        const HttpResponse response = http_exchange(request);
        if (response.status < 400) return;
        throw AppError("Could not download the component: " + http_status_text(response.status));
    } catch (const HttpError& error) {
        // Looked at first: once the flag is set, whatever error ended the exchange is told as a
        // cancellation.
        if (cancelled) throw AppError("The download was cancelled.");
        // Tells a download that never began from one that broke off midway.
        if (received == 0) {
            throw AppError(std::string("Could not download the component: ") + error.what());
        }
        throw AppError(std::string("The download failed: ") + error.what());
    }
}

// Reads in pieces of 64 KiB, so the size of the archive does not matter for memory. Read errors
// throw FileError, which verify_digest rewords; a failure in OpenSSL is reported as
// std::bad_alloc.
std::string file_digest(const std::filesystem::path& path) {
    const Descriptor file(path, O_RDONLY);
    const std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)> context(EVP_MD_CTX_new(),
                                                                          EVP_MD_CTX_free);
    bool good = context && EVP_DigestInit_ex(context.get(), EVP_sha256(), nullptr) == 1;
    std::array<std::uint8_t, 64 << 10> buffer;
    while (good) {
        const ssize_t got = ::read(file.get(), buffer.data(), buffer.size());
        // A signal came before any data was read; the same read is simply tried again.
        if (got < 0 && errno == EINTR) continue;
        if (got < 0) throw_file_error();
        if (got == 0) break;
        good = EVP_DigestUpdate(context.get(), buffer.data(), static_cast<std::size_t>(got)) == 1;
    }
    std::array<std::uint8_t, 32> digest;
    good = good && EVP_DigestFinal_ex(context.get(), digest.data(), nullptr) == 1;
    if (!good) throw std::bad_alloc();
    return hex_lower(digest);
}

void verify_digest(const std::filesystem::path& path, const std::string& expected) {
    std::string digest;
    try {
        digest = file_digest(path);
    } catch (const FileError& error) {
        throw AppError(std::string("Could not read the downloaded component: ") + error.what());
    }
    const std::string_view wanted = trimmed(expected);
    // The computed digest is in lower case, so just the expected one is folded: 'A' is 65, and 65
    // + 32 is 'a'. A digest of another length is unequal as well.
    const auto same = [](char a, char b) { return a == (b >= 'A' && b <= 'F' ? b + 32 : b); };
    if (!std::ranges::equal(digest, wanted, same)) {
        throw AppError("The downloaded component failed its integrity check. Please try again.");
    }
}

}  // namespace

EngineOffer fetch_engine_offer() {
    const Bytes manifest = fetch_manifest();
    std::optional<EngineOffer> offer;
    try {
        // Parsing and reading share one handler, so broken JSON and a missing or ill-typed member
        // give the same kind of message.
        offer = read_offer(parse_strict_json(as_text(manifest)));
    } catch (const ValueError& error) {
        throw AppError(std::string("Component manifest is invalid: ") + error.what());
    }
    if (!offer) throw AppError("No engine build is available for this platform yet.");
    return *offer;
}

void download_engine(const EngineOffer& offer, const std::filesystem::path& path,
                     const std::atomic<bool>& cancelled, const OnDownload& on_download,
                     const std::function<void()>& on_verifying) {
    RemovedUnlessKept removed(path);
    try {
        // O_EXCL demands a new file: an existing one, or a link of that name, is not written
        // through. Mode 0600 keeps it to the user.
        Descriptor file(::open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600));
        download(offer.url, file, cancelled, on_download);
        // Closed before verify_digest opens the path anew for reading.
        file.close();
    } catch (const FileError& error) {
        throw AppError(std::string("Could not write the download: ") + error.what());
    }
    on_verifying();
    verify_digest(path, offer.sha256);
    // Reached after the digest matched; until here any exception, also one from a callback, has
    // the file deleted.
    removed.keep();
}

}  // namespace orvan::office

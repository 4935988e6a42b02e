/*
 * Hands out the national trusted list from the nearest source that still counts: the snapshot in
 * memory, then the two files of a folder, then a download. Lists from the folder and from the
 * network pass through the same read_trust_list with the same signers, so neither is believed for
 * where it lies. Trouble with the folder only leads on to the download, while a missing address,
 * unreadable signers or a failed download end in an AppError. The memory copy is replaced only
 * after a list has been read successfully.
 */
#include "trust_list_cache.h"

#include <iostream>
#include <nlohmann/json.hpp>
#include <optional>

#include "base/app_error.h"
#include "base/file.h"
#include "base/json_values.h"
#include "base/unicode.h"
#include "service_addresses.h"

namespace orvan::trust {

namespace {

namespace fs = std::filesystem;
using morvel::Certificate;
using morvel::UtcTime;

// 67,108,864 bytes. The short digest file is fetched under the same limit.
constexpr std::size_t largest_list = 64 << 20;  // bytes; the largest known ones have about ten MB
constexpr const char* list_name = "tsl-rs.xml";
constexpr const char* metadata_name = "tsl-rs.meta.json";

// Reads the file again on each call, which happens only when memory has no current list.
std::vector<Certificate> read_signers() {
    const auto file = trust_list_signer_file();
    if (!file) {
        throw AppError("Serbian trust list unavailable: no certificate of its signer is set.");
    }
    try {
        return Certificate::parse_file(read_file(*file));
    } catch (const FileError& error) {
        throw AppError("Serbian trust list unavailable: its signer's certificate cannot be read: " +
                       std::string(error.what()));
    } catch (const morvel::DerError&) {
        throw AppError("Serbian trust list unavailable: its signer's certificate is damaged.");
    }
}

// Null when there is none that still counts; then a new one is needed, whatever the reason.
std::shared_ptr<const TrustListSnapshot> load_kept(const fs::path& folder,
                                                   const std::vector<Certificate>& signers,
                                                   UtcTime now) {
    try {
        const Bytes xml = read_file(folder / list_name);
        const auto kept = nlohmann::json::parse(read_file(folder / metadata_name));
        auto list = std::make_shared<TrustListSnapshot>(read_trust_list(xml, signers, now));
        // The two files are written one after the other, so a new list can lie beside old metadata
        // after an interruption. The hashes then differ and the pair is given up.
        if (read_text(member_or_null(kept, "sha256")) != list->metadata.sha256) return nullptr;
        return list;
    } catch (const FileError&) {
    } catch (const nlohmann::json::exception&) {
    } catch (const ValueError&) {
    } catch (const AppError&) {
    }
    return nullptr;
}

Bytes download(HttpClient& network, const std::string& url, std::chrono::seconds timeout) {
    std::string reason;
    try {
        HttpResponse response =
            network.exchange({.url = url, .timeout = timeout, .max_body = largest_list});
        // The body is a member, which a plain return would copy; the move spares a copy of several
        // MB.
        if (response.status == 200) return std::move(response.body);
        reason = http_status_text(response.status);
    } catch (const HttpError& error) {
        reason = error.what();
    }
    throw AppError("Serbian trust list unavailable: it cannot be downloaded: " + reason);
}

// The digest file has the 32 bytes themselves or their hexadecimal digits.
bool matches(ByteView digest_file, ByteView list) {
    // The raw form is compared before any trimming, because a digest may begin or end with a byte
    // that looks like a space. The text form may have a line break at its end, but its digits must
    // be all lower or all upper case.
    const Bytes digest = morvel::compute_digest(morvel::DigestAlgorithm::Sha256, list);
    if (std::ranges::equal(digest_file, digest)) return true;
    const std::string_view digits = trimmed(as_text(digest_file));
    return digits == hex_lower(digest) || digits == hex_upper(digest);
}

Bytes download_list(HttpClient& network, const std::string& url) {
    constexpr std::string_view ending = ".xml";
    if (!url.ends_with(ending)) {
        throw AppError("Serbian trust list unavailable: its address does not end with .xml.");
    }
    // For example, tsl.xml gives tsl.sha2.
    const std::string digest_url = url.substr(0, url.size() - ending.size()) + ".sha2";
    // Somebody may be waiting to learn whether a document is sound: a server that is out of reach
    // has to show soon.
    const Bytes digest = download(network, digest_url, std::chrono::seconds(5));
    Bytes list = download(network, url, std::chrono::seconds(30));
    // A match shows that the transfer is whole. Who made the list is settled later, by the
    // signature.
    if (!matches(digest, list)) {
        throw AppError("Serbian trust list unavailable: it does not match its digest.");
    }
    return list;
}

// The list is good without being kept, so a full disk only means another download.
void keep(const fs::path& folder, ByteView xml, const TrustListMetadata& metadata) {
    JsonWriter json;
    write_trust_list_metadata(json, metadata);
    try {
        fs::create_directories(folder);
        // What is written are the bytes as they came, since load_kept has to check their signature
        // again.
        write_file(folder / list_name, xml);
        write_file(folder / metadata_name, as_bytes(json.text()));
    } catch (const std::runtime_error& error) {
        std::cerr << "[orvanpdf] could not keep the trusted list: " << error.what() << '\n';
    }
}

}  // namespace

std::shared_ptr<const TrustListSnapshot> TrustListCache::ensure_verified(const fs::path& folder,
                                                                         UtcTime now,
                                                                         HttpClient& network) {
    // Held during the download too: a caller who waited here then finds the new list in the next
    // line.
    const std::lock_guard lock(mutex_);
    // At the very moment of next_update the list has already run out, hence < and not <=.
    if (latest_ && now < latest_->next_update) return latest_;
    const auto url = trust_list_url();
    if (!url) throw AppError("Serbian trust list unavailable: no address is set for it.");
    const std::vector<Certificate> signers = read_signers();
    if (auto kept = load_kept(folder, signers, now)) return latest_ = std::move(kept);

    const Bytes xml = download_list(network, *url);
    auto list = std::make_shared<TrustListSnapshot>(read_trust_list(xml, signers, now));
    // Only after read_trust_list has accepted the list, so a refused download never replaces the
    // kept files.
    keep(folder, xml, list->metadata);
    return latest_ = std::move(list);
}

}  // namespace orvan::trust

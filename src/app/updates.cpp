/*
 * Finds a newer version of the program in a manifest, downloads its package and puts it on disk.
 * The manifest becomes an Update, whose version is compared with the running one and whose
 * signature is checked through PackageSignature. download() repeats both checks before it fetches
 * anything, because its Update is a parameter and need not come straight from find(). The
 * package's bytes are returned only after covers() has accepted them, so keep_package() belongs
 * after download(). Both requests go through fetch(), which insists on HTTPS and turns network
 * failures into AppError.
 */
#include "updates.h"

#include <openssl/evp.h>

#include <algorithm>
#include <array>
#include <memory>
#include <new>
#include <nlohmann/json.hpp>
#include <stdexcept>

#include "base/app_error.h"
#include "base/file.h"
#include "base/json_values.h"
#include "base/json_writer.h"
#include "identity.h"

namespace orvan::app {

namespace fs = std::filesystem;
using nlohmann::json;

namespace {

constexpr std::size_t key_id_size = 8;

struct KeyRelease {
    void operator()(EVP_PKEY* key) const { EVP_PKEY_free(key); }
};
struct ContextRelease {
    void operator()(EVP_MD_CTX* context) const { EVP_MD_CTX_free(context); }
};

bool is_signed(ByteView message, ByteView signature, ByteView public_key) {
    const std::unique_ptr<EVP_PKEY, KeyRelease> key(EVP_PKEY_new_raw_public_key(
        EVP_PKEY_ED25519, nullptr, public_key.data(), public_key.size()));
    const std::unique_ptr<EVP_MD_CTX, ContextRelease> context(EVP_MD_CTX_new());
    if (!key || !context) throw std::bad_alloc();
    // Ed25519 does its own hashing, so no digest is named here, and OpenSSL offers it only through
    // this one-shot call. A failure may be 0 or negative, hence the comparison with 1.
    return EVP_DigestVerifyInit(context.get(), nullptr, nullptr, nullptr, key.get()) == 1 &&
           EVP_DigestVerify(context.get(), signature.data(), signature.size(), message.data(),
                            message.size()) == 1;
}

// Cuts the first line off `text` and returns it without its newline, as a view into the same
// memory. "ab\ncd" gives "ab" and leaves "cd"; the next call gives "cd", and min() then keeps the
// cut within the text. An empty text gives empty lines.
std::string_view take_line(std::string_view& text) {
    const std::string_view line = text.substr(0, text.find('\n'));
    text.remove_prefix(std::min(line.size() + 1, text.size()));
    return line;
}

// A line of algorithm, key id and value, all of known length.
Bytes take_record(std::string_view& text, std::string_view algorithm, std::size_t value_size) {
    Bytes record = base64_decode(take_line(text));
    // The exact size is what lets the constructor copy at fixed offsets: 2 + 8 + 32 = 42 bytes for
    // a key, 2 + 8 + 64 = 74 for a signature.
    if (record.size() != algorithm.size() + key_id_size + value_size ||
        !as_text(record).starts_with(algorithm)) {
        throw std::invalid_argument("not a key or signature of the expected kind");
    }
    // The key id now comes first and the value after it.
    record.erase(record.begin(), record.begin() + static_cast<std::ptrdiff_t>(algorithm.size()));
    return record;
}

// A signature in a file of its own, as minisign writes them: Ed25519 over the BLAKE2b-512 digest of
// the package, and a second one over the first together with a comment. The comment is checked when
// an object is made, the package by covers().
class PackageSignature {
  public:
    // Takes the texts of both files. Throws std::invalid_argument when one is malformed, and when
    // the key's owner has not signed this comment.
    PackageSignature(std::string_view key_file, std::string_view signature_file,
                     std::string_view comment);

    bool covers(ByteView package) const;

  private:
    std::array<std::uint8_t, 32> key_{};
    std::array<std::uint8_t, 64> signature_{};
};

PackageSignature::PackageSignature(std::string_view key_file, std::string_view signature_file,
                                   std::string_view comment) {
    take_line(key_file);  // both begin with a comment that nobody has signed
    take_line(signature_file);
    const Bytes key = take_record(key_file, "Ed", key_.size());
    // "Ed" here would be the older kind, without the digest.
    const Bytes signature = take_record(signature_file, "ED", signature_.size());
    // The ids only tell which key was meant; they prove nothing. The proof is left to is_signed().
    if (!std::equal(key.begin(), key.begin() + key_id_size, signature.begin())) {
        throw std::invalid_argument("signed with another key");
    }
    std::copy(key.begin() + key_id_size, key.end(), key_.begin());
    std::copy(signature.begin() + key_id_size, signature.end(), signature_.begin());

    take_line(signature_file);  // the comment, which is known
    // The second signature is over the 64 bytes of the first, without algorithm and key id,
    // followed directly by the comment. The comment is the caller's and not the line from the
    // file, so a file made for another version fails here.
    Bytes signed_together(signature_.begin(), signature_.end());
    append(signed_together, comment);
    if (!is_signed(signed_together, base64_decode(take_line(signature_file)), key_)) {
        throw std::invalid_argument("signed with another comment");
    }
}

// The signature is over the digest and not over the package itself, so the 64 bytes of the digest
// are the message. A digest that cannot be computed throws, to keep it apart from a package that
// does not match.
bool PackageSignature::covers(ByteView package) const {
    std::array<std::uint8_t, 64> digest{};
    if (EVP_Q_digest(nullptr, "BLAKE2B-512", nullptr, package.data(), package.size(), digest.data(),
                     nullptr) != 1) {
        throw std::runtime_error("no BLAKE2b-512 in this OpenSSL");
    }
    return is_signed(digest, signature_, key_);
}

// Both limits are in bytes: 256 << 10 is 262,144 (256 KiB) and 500 << 20 is 524,288,000 (500 MiB).
constexpr std::size_t max_manifest = 256 << 10;
constexpr std::size_t max_package = 500 << 20;
constexpr std::chrono::minutes package_time_limit{60};

constexpr const char* unreadable = "The information about updates cannot be read.";
constexpr const char* not_genuine =
    "The update is not signed by the makers of OrvanPDF. Nothing was installed.";

using Version = std::array<std::uint32_t, 3>;

// Reads three numbers with dots between them. Versions then compare number by number, so 1.10.0 is
// newer than 1.9.9. In "1.2" the second part finds no dot, and the text is refused.
Version read_version(std::string_view text) {
    Version version{};
    for (std::uint32_t& part : version) {
        const bool is_last = &part == &version.back();
        const std::size_t end = is_last ? text.size() : text.find('.');
        const auto number = parse_number<std::uint32_t>(text.substr(0, end));
        if (!number || end == text.npos) throw AppError(unreadable);
        part = *number;
        if (!is_last) text.remove_prefix(end + 1);
    }
    return version;
}

// Rebuilds the signed comment from the program's name and the version in the record. A record that
// claims another version than the one signed is therefore refused, before there is any package to
// look at.
PackageSignature read_signature(const UpdateSource& source, const Update& update) {
    try {
        const Bytes key = base64_decode(source.key);
        const Bytes signature = base64_decode(update.signature);
        return {as_text(key), as_text(signature), std::string(program_name) + ' ' + update.version};
    } catch (const std::invalid_argument&) {
        throw AppError(not_genuine);
    }
}

}  // namespace

UpdateSource update_source() {
    return {ORVAN_UPDATE_MANIFEST, ORVAN_UPDATE_KEY};
}

// The values fill Update by position, so their order here must stay that of its fields.
Update Update::from_json(const json& record) {
    try {
        const auto text = [&](const char* name) {
            return read_text(required_member(record, name));
        };
        return {text("version"), text("notes"), text("url"), text("signature")};
    } catch (const ValueError&) {
        throw AppError(unreadable);
    }
}

// Writes the same four members that from_json() reads.
std::string Update::to_json() const {
    return JsonWriter()
        .object({{"version", version}, {"notes", notes}, {"url", url}, {"signature", signature}})
        .text();
}

std::optional<Update> Updates::find() const {
    const Bytes manifest = fetch({.url = source_.manifest, .max_body = max_manifest});
    // With `false`, parse() does not throw on malformed text but returns a discarded value, which
    // from_json() then gets.
    const Update newest = Update::from_json(json::parse(manifest, nullptr, false));
    // An equal version counts as no update, and so does an older one.
    if (read_version(newest.version) <= read_version(running_version_)) return std::nullopt;
    // Called for its exception only: an update whose comment is not signed is not offered at all.
    read_signature(source_, newest);
    return newest;
}

Bytes Updates::download(const Update& update, const OnProgress& on_progress) const {
    const PackageSignature signature = read_signature(source_, update);
    // A genuine record of an older version passes the signature check, so the version has to be
    // compared here too.
    if (read_version(update.version) <= read_version(running_version_)) {
        throw AppError("This version is not newer than the one that is running.");
    }
    Bytes package = fetch({.url = update.url,
                           .timeout = package_time_limit,
                           .max_body = max_package,
                           .on_progress = on_progress});
    // The constructor has checked only the comment; this ties the downloaded bytes to the
    // signature.
    if (!signature.covers(package)) throw AppError(not_genuine);
    return package;
}

Bytes Updates::fetch(HttpRequest request) const {
    if (!source_.is_set_up()) throw AppError("Updates are not set up in this build.");
    request.https_only = true;
    try {
        HttpResponse response = http_.exchange(request);
        // Any other status is an error, even one that HTTP counts as success, such as 204.
        if (response.status == 200) return std::move(response.body);
        throw AppError("The server for updates answered: " + http_status_text(response.status));
    } catch (const HttpError& error) {
        throw AppError(std::string("The server for updates cannot be reached: ") + error.what());
    }
}

// Each step runs only if the one before it succeeded, and the first error is the one reported. A
// folder that does not exist yet is no error for remove_all(). The permissions are set before the
// file is written, so the package never lies in a folder that others can read.
fs::path keep_package(const fs::path& folder, const std::string& version, ByteView package) {
    std::error_code error;
    fs::remove_all(folder, error);
    if (!error) fs::create_directories(folder, error);
    if (!error) fs::permissions(folder, fs::perms::owner_all, error);
    if (error) throw FileError(error.value());
    const fs::path path = folder / ("orvanpdf-" + version + ".deb");
    write_file(path, package);
    return path;
}

}  // namespace orvan::app

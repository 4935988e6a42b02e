#pragma once

#include <memory>
#include <mutex>
#include <optional>
#include <stdexcept>
#include <string>
#include <unordered_map>
#include <vector>

#include "morvel/ltv/dss.h"
#include "preflight_report.h"

namespace orvan::portal_signing {

// What a signature must have in common with the preflight that it relies on.
struct SigningIntent {
    Bytes document_digest;     // SHA-256
    Bytes certificate_digest;  // SHA-256
    SigningProfile profile = SigningProfile::Standard;
    AprLockMode apr_lock = AprLockMode::NotApplicable;
    std::optional<SignatureRect> rect;
    bool visible = false;
    bool timestamp = false;
    std::optional<std::string> tsa_url;
};

// The server that a person chose for time-stamps: a blank address is no choice.
std::optional<std::string> chosen_address(const std::optional<std::string>& tsa_url);

// Of a request for a preflight or a signature.
template <typename Request>
SigningIntent intent_of(const Request& request, bool visible, ByteView document,
                        ByteView certificate) {
    constexpr auto algorithm = morvel::DigestAlgorithm::Sha256;
    return {.document_digest = morvel::compute_digest(algorithm, document),
            .certificate_digest = morvel::compute_digest(algorithm, certificate),
            .profile = request.profile,
            .apr_lock = request.apr_lock,
            .rect = request.rect,
            .visible = visible,
            .timestamp = request.timestamp,
            .tsa_url = chosen_address(request.tsa_url)};
}

// What proves, at one time, that a portal signature is a qualified one. It goes into the file.
struct PreparedEvidence {
    struct TimestampServer {
        std::string url;
        Bytes service_identity;  // of its service in the trusted list
    };

    std::vector<Bytes> certificate_path;  // DER, the signer's first
    morvel::DssData dss;
    std::optional<TimestampServer> timestamp_server;
    morvel::UtcTime valid_from{};
    morvel::UtcTime valid_until{};
};

// What a successful preflight leaves for the signing that follows it.
struct PreparedSigningOperation {
    std::string document_id;
    std::string certificate_id;
    SigningIntent intent;
    PreflightReport report;
    std::optional<PreparedEvidence> evidence;                    // portals only, like the next
    std::shared_ptr<const trust::TrustListSnapshot> trust_list;  // that the evidence was judged by
    morvel::UtcTime checked_at{};
    // The certificate's end or the trusted list's next update, whichever comes first.
    morvel::UtcTime valid_until{};

    // Whether what was found still holds.
    bool holds_at(morvel::UtcTime time) const;
    // The same, and recent enough to begin a signing with.
    bool is_fresh_at(morvel::UtcTime time) const;
};

class PreparedSigningError : public std::runtime_error {
    using std::runtime_error::runtime_error;
};

class PreparedSigningStore;

// One signing has the operation for itself. Without a call of retire() it is there for another
// attempt afterwards.
class PreparedClaim {
  public:
    PreparedClaim(PreparedClaim&&) noexcept = default;
    PreparedClaim& operator=(PreparedClaim&&) = delete;
    ~PreparedClaim();

    const PreparedSigningOperation& operation() const { return *operation_; }
    void retire();  // the document is signed

  private:
    friend PreparedSigningStore;
    PreparedClaim(PreparedSigningStore& store, std::string id,
                  std::shared_ptr<const PreparedSigningOperation> operation)
        : store_(store), id_(std::move(id)), operation_(std::move(operation)) {}

    PreparedSigningStore& store_;
    std::string id_;
    std::shared_ptr<const PreparedSigningOperation> operation_;
};

// The prepared operations by their preflight ids.
class PreparedSigningStore {
  public:
    // Answers the new preflight id. Operations that are no longer fresh go, but for claimed ones.
    std::string add(PreparedSigningOperation operation, morvel::UtcTime now);

    // Throws PreparedSigningError unless the operation was prepared for exactly this.
    PreparedClaim claim(const std::string& preflight_id, const std::string& document_id,
                        const std::string& certificate_id, const SigningIntent& intent,
                        morvel::UtcTime now);

  private:
    friend PreparedClaim;
    struct Entry {
        std::shared_ptr<const PreparedSigningOperation> operation;
        bool claimed = false;
    };
    void release(const std::string& preflight_id);
    void remove(const std::string& preflight_id);

    std::mutex mutex_;
    std::unordered_map<std::string, Entry> entries_;
};

}  // namespace orvan::portal_signing

#include "prepared_signing.h"

#include "base/unicode.h"
#include "base/uuid.h"

namespace orvan::portal_signing {

namespace {

using morvel::UtcTime;

const char* text_of(PreparedSigningError::Kind kind) {
    switch (kind) {
        case PreparedSigningError::NotFound:
            return "prepared signing operation was not found";
        case PreparedSigningError::DocumentChanged:
            return "the document changed after preflight";
        case PreparedSigningError::CertificateChanged:
            return "the selected certificate changed after preflight";
        case PreparedSigningError::IntentChanged:
            return "the signing intent changed after preflight";
        case PreparedSigningError::Expired:
            return "the prepared signing operation expired";
        case PreparedSigningError::AlreadyInUse:
            return "the prepared signing operation is already in use";
    }
    return "";
}

void compare_signing_intent(const PreparedSigningOperation& operation, const SigningIntent& intent,
                            UtcTime now) {
    const SigningIntent& prepared = operation.intent;
    const auto require = [](bool same, PreparedSigningError::Kind otherwise) {
        if (!same) throw PreparedSigningError(otherwise);
    };
    require(operation.is_fresh_at(now), PreparedSigningError::Expired);
    require(prepared.document_digest == intent.document_digest,
            PreparedSigningError::DocumentChanged);
    require(prepared.certificate_digest == intent.certificate_digest,
            PreparedSigningError::CertificateChanged);
    require(prepared.profile == intent.profile && prepared.apr_lock == intent.apr_lock &&
                prepared.rect == intent.rect && prepared.visible == intent.visible &&
                prepared.timestamp == intent.timestamp && prepared.tsa_url == intent.tsa_url,
            PreparedSigningError::IntentChanged);
}

}  // namespace

std::optional<std::string> chosen_address(const std::optional<std::string>& tsa_url) {
    return tsa_url && !is_all_white_space(*tsa_url) ? tsa_url : std::nullopt;
}

bool PreparedSigningOperation::holds_at(UtcTime time) const {
    if (time >= valid_until) return false;
    if (historical_evidence_expiry && time >= *historical_evidence_expiry) return false;
    return !evidence || (time >= evidence->valid_from && time < evidence->valid_until);
}

bool PreparedSigningOperation::is_fresh_at(UtcTime time) const {
    constexpr std::chrono::minutes longest_wait(15);
    return time >= checked_at && time < checked_at + longest_wait && holds_at(time);
}

PreparedSigningError::PreparedSigningError(Kind kind)
    : std::runtime_error(text_of(kind)), kind_(kind) {}

PreparedClaim::~PreparedClaim() {
    if (operation_) store_.release(id_);
}

void PreparedClaim::retire() {
    store_.remove(id_);
}

std::string PreparedSigningStore::add(PreparedSigningOperation operation, UtcTime now) {
    const std::string id = random_uuid();
    const std::lock_guard lock(mutex_);
    std::erase_if(entries_, [&](const auto& item) {
        return !item.second.claimed && !item.second.operation->is_fresh_at(now);
    });
    entries_[id].operation = std::make_shared<const PreparedSigningOperation>(std::move(operation));
    return id;
}

PreparedClaim PreparedSigningStore::claim(const std::string& preflight_id,
                                          const std::string& document_id,
                                          const std::string& certificate_id,
                                          const SigningIntent& intent, UtcTime now) {
    const std::lock_guard lock(mutex_);
    const auto found = entries_.find(preflight_id);
    if (found == entries_.end()) throw PreparedSigningError(PreparedSigningError::NotFound);
    Entry& entry = found->second;
    compare_signing_intent(*entry.operation, intent, now);
    if (entry.operation->document_id != document_id) {
        throw PreparedSigningError(PreparedSigningError::DocumentChanged);
    }
    if (entry.operation->certificate_id != certificate_id) {
        throw PreparedSigningError(PreparedSigningError::CertificateChanged);
    }
    if (entry.claimed) throw PreparedSigningError(PreparedSigningError::AlreadyInUse);
    entry.claimed = true;
    return {*this, preflight_id, entry.operation};
}

void PreparedSigningStore::release(const std::string& preflight_id) {
    const std::lock_guard lock(mutex_);
    const auto entry = entries_.find(preflight_id);
    if (entry != entries_.end()) entry->second.claimed = false;
}

void PreparedSigningStore::remove(const std::string& preflight_id) {
    const std::lock_guard lock(mutex_);
    entries_.erase(preflight_id);
}

}  // namespace orvan::portal_signing

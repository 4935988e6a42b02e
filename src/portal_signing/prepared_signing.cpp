/*
 * Keeps the results of successful preflights until a signing claims them, and makes sure that it
 * signs just what was examined. An operation is added under a random id, claimed by one signing at
 * a time, and then either removed by retire() or released when the claim ends. The store's mutex
 * guards the entries, and a claim refers to its store, which must therefore outlive it.
 */
#include "prepared_signing.h"

#include "base/unicode.h"
#include "base/uuid.h"

namespace orvan::portal_signing {

namespace {

using morvel::UtcTime;

constexpr const char* other_document = "the document changed after preflight";
constexpr const char* other_certificate = "the selected certificate changed after preflight";

void require(bool holds, const char* otherwise) {
    if (!holds) throw PreparedSigningError(otherwise);
}

void compare_signing_intent(const PreparedSigningOperation& operation, const SigningIntent& intent,
                            UtcTime now) {
    const SigningIntent& prepared = operation.intent;
    // Age comes first, so an expired operation is reported as such even when the document has
    // changed too.
    require(operation.is_fresh_at(now), "the prepared signing operation expired");
    require(prepared.document_digest == intent.document_digest, other_document);
    require(prepared.certificate_digest == intent.certificate_digest, other_certificate);
    require(prepared.profile == intent.profile && prepared.apr_lock == intent.apr_lock &&
                prepared.rect == intent.rect && prepared.visible == intent.visible &&
                prepared.timestamp == intent.timestamp && prepared.tsa_url == intent.tsa_url,
            "the signing intent changed after preflight");
}

}  // namespace

std::optional<std::string> chosen_address(const std::optional<std::string>& tsa_url) {
    // A blank address equals an absent one when intents are compared. Any other is kept as it is,
    // with the spaces around it.
    return tsa_url && !is_all_white_space(*tsa_url) ? tsa_url : std::nullopt;
}

bool PreparedSigningOperation::holds_at(UtcTime time) const {
    // The ends are exclusive: at valid_until itself nothing holds any more. Operations without
    // evidence have only this first limit.
    if (time >= valid_until) return false;
    return !evidence || (time >= evidence->valid_from && time < evidence->valid_until);
}

bool PreparedSigningOperation::is_fresh_at(UtcTime time) const {
    constexpr std::chrono::minutes longest_wait(15);
    // Checked at 10:00, an operation can begin a signing up to but not including 10:15. A time
    // before checked_at is refused as well.
    return time >= checked_at && time < checked_at + longest_wait && holds_at(time);
}

PreparedClaim::~PreparedClaim() {
    // A claim that was moved from has a null operation_, so only the last holder releases the
    // entry.
    if (operation_) store_.release(id_);
}

void PreparedClaim::retire() {
    // The destructor still calls release() afterwards, which finds no entry and does nothing.
    store_.remove(id_);
}

std::string PreparedSigningStore::add(PreparedSigningOperation operation, UtcTime now) {
    const std::string id = random_uuid();
    const std::lock_guard lock(mutex_);
    std::erase_if(entries_, [&](const auto& item) {
        // Claimed entries stay, however old, so that a signing in progress keeps its entry and its
        // claimed mark.
        return !item.second.claimed && !item.second.operation->is_fresh_at(now);
    });
    entries_[id].operation = std::make_shared<const PreparedSigningOperation>(std::move(operation));
    return id;
}

PreparedClaim PreparedSigningStore::claim(const std::string& preflight_id,
                                          const std::string& document_id,
                                          const std::string& certificate_id,
                                          const SigningIntent& intent, UtcTime now) {
    // One lock spans the lookup, the comparison and the marking, so two signings cannot both find
    // the entry unclaimed. A refused claim leaves the entry as it was.
    const std::lock_guard lock(mutex_);
    const auto found = entries_.find(preflight_id);
    require(found != entries_.end(), "prepared signing operation was not found");
    Entry& entry = found->second;
    compare_signing_intent(*entry.operation, intent, now);
    require(entry.operation->document_id == document_id, other_document);
    require(entry.operation->certificate_id == certificate_id, other_certificate);
    require(!entry.claimed, "the prepared signing operation is already in use");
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

/*
 * Keeps loaded signers by random ids and lends each to one signing at a time. Taking a signer
 * leaves a null entry under its id, and the destructor of TakenSigner fills it again unless the id
 * was removed meanwhile. The store therefore has to outlive what was taken from it.
 */
#include "certificate_store.h"

#include "base/app_error.h"
#include "base/uuid.h"

namespace orvan::cert {

TakenSigner::~TakenSigner() {
    if (!signer_) return;  // moved from
    // Before the return, since another thread may take the signer as soon as it is back.
    signer_->forget_pin();
    store_.put_back(id_, std::move(signer_));
}

std::string CertificateStore::add(std::unique_ptr<SignerKind> signer) {
    const std::string id = random_uuid();
    const std::lock_guard lock(mutex_);
    signers_.emplace(id, std::move(signer));
    return id;
}

void CertificateStore::remove(const std::string& id) {
    const std::lock_guard lock(mutex_);
    signers_.erase(id);
}

TakenSigner CertificateStore::take(const std::string& id) {
    const std::lock_guard lock(mutex_);
    return TakenSigner(*this, id, std::exchange(find(id), nullptr));
}

void CertificateStore::put_back(const std::string& id, std::unique_ptr<SignerKind> signer) {
    const std::lock_guard lock(mutex_);
    const auto entry = signers_.find(id);
    if (entry != signers_.end()) entry->second = std::move(signer);  // else it was unloaded
}

// The caller must hold mutex_ already, and for as long as it uses the reference.
std::unique_ptr<SignerKind>& CertificateStore::find(const std::string& id) {
    const auto entry = signers_.find(id);
    if (entry == signers_.end() || !entry->second) throw AppError(AppError::CertificateNotFound);
    return entry->second;
}

}  // namespace orvan::cert

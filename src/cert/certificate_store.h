#pragma once

#include <memory>
#include <mutex>
#include <string>
#include <unordered_map>

#include "signer_kind.h"

namespace orvan::cert {

class CertificateStore;

// A signer taken out of the store for one signing. It goes back on every way out, without its PIN.
class TakenSigner {
  public:
    TakenSigner(TakenSigner&&) noexcept = default;
    TakenSigner& operator=(TakenSigner&&) = delete;
    ~TakenSigner();

    SignerKind& operator*() const { return *signer_; }
    SignerKind* operator->() const { return signer_.get(); }

  private:
    friend CertificateStore;
    TakenSigner(CertificateStore& store, std::string id, std::unique_ptr<SignerKind> signer)
        : store_(store), id_(std::move(id)), signer_(std::move(signer)) {}

    CertificateStore& store_;
    std::string id_;
    std::unique_ptr<SignerKind> signer_;
};

// The loaded certificates by their ids. They stay until they are unloaded or the program ends.
class CertificateStore {
  public:
    // Answers the new certificate's id.
    std::string add(std::unique_ptr<SignerKind> signer);

    // An id that is not there is no mistake. A signing that is under way completes.
    void remove(const std::string& id);

    // Nobody else can use the signer meanwhile: to others it is not loaded. Throws
    // CertificateNotFound.
    TakenSigner take(const std::string& id);

    // Calls `read(const SignerKind&)` under the lock: for a few bytes only. Throws
    // CertificateNotFound.
    template <typename Read>
    auto read(const std::string& id, Read read) {
        const std::lock_guard lock(mutex_);
        return read(std::as_const(*find(id)));
    }

  private:
    friend TakenSigner;
    void put_back(const std::string& id, std::unique_ptr<SignerKind> signer);
    std::unique_ptr<SignerKind>& find(const std::string& id);

    std::mutex mutex_;
    std::unordered_map<std::string, std::unique_ptr<SignerKind>> signers_;  // null: taken
};

}  // namespace orvan::cert

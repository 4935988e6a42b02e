#pragma once

#include <utility>

#include "base/app_error.h"
#include "morvel/core/errors.h"
#include "morvel/core/secret_text.h"
#include "morvel/signer/signer.h"
#include "morvel/signer/software_signer.h"

namespace orvan::cert {

// A device that does not sign; the remedy tells people what helps.
class DeviceRefusal : public morvel::CryptoError {
  public:
    explicit DeviceRefusal(const std::string& text, AppError::Kind remedy = AppError::Msg)
        : morvel::CryptoError(Kind::SigningFailed, text), remedy_(remedy) {}
    AppError::Kind remedy() const { return remedy_; }

  private:
    AppError::Kind remedy_;
};

// A certificate that the user has loaded, with the means to sign with its key. There is one class
// for each place where keys are kept: files (here), the system's store and smart cards.
class SignerKind : public morvel::Signer {
  public:
    // The key cannot leave the device that holds it.
    virtual bool is_hardware() const { return false; }

    // Cards only: sign_digest() needs the PIN, which the signer holds for one signing. It throws
    // DeviceRefusal, whose text begins with "[pin-incorrect] ", "[pin-final-try] " or
    // "[pin-locked] " when the card refused the PIN.
    virtual bool requires_pin() const { return false; }
    virtual void set_pin(morvel::SecretText) {}
    virtual void forget_pin() {}
};

// A key from a PKCS#12 or PEM file.
class FileSigner final : public SignerKind {
  public:
    explicit FileSigner(morvel::SoftwareSigner signer) : signer_(std::move(signer)) {}

    Bytes sign_digest(ByteView digest) const override { return signer_.sign_digest(digest); }
    const Bytes& certificate_der() const override { return signer_.certificate_der(); }
    const std::vector<Bytes>& certificate_chain_der() const override {
        return signer_.certificate_chain_der();
    }
    morvel::DigestAlgorithm digest_algorithm() const override { return signer_.digest_algorithm(); }
    morvel::SignatureAlgorithm signature_algorithm() const override {
        return signer_.signature_algorithm();
    }

  private:
    morvel::SoftwareSigner signer_;
};

}  // namespace orvan::cert

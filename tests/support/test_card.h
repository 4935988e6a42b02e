/*
 * Wraps a software key so that it behaves like a signing device: signing demands the right PIN,
 * while certificates and algorithms can be read without one.
 */
#pragma once

#include <functional>

#include "cert/signer_kind.h"

namespace orvan::test {

// A card whose PIN is "1234".
class TestCard final : public cert::SignerKind {
  public:
    explicit TestCard(morvel::SoftwareSigner key) : key_(std::move(key)) {}

    bool is_hardware() const override { return true; }
    bool requires_pin() const override { return true; }
    // Takes a PIN unchecked; a wrong one comes to light only in sign_digest.
    void set_pin(morvel::SecretText pin) override { pin_ = std::move(pin); }
    void forget_pin() override { pin_ = {}; }
    std::string_view pin() const { return pin_.view(); }
    // Runs at the start of sign_digest, before the PIN is compared, so a test can step in at that
    // moment. The empty default makes it callable without a check.
    std::function<void()> while_signing = [] {};

    Bytes sign_digest(ByteView digest) const override {
        while_signing();
        if (pin_.view() == "1234") return key_.sign_digest(digest);
        throw cert::DeviceRefusal("[pin-incorrect] PIN login failed: CKR_PIN_INCORRECT",
                                  AppError::WrongPin);
    }
    const Bytes& certificate_der() const override { return key_.certificate_der(); }
    const std::vector<Bytes>& certificate_chain_der() const override {
        return key_.certificate_chain_der();
    }
    morvel::DigestAlgorithm digest_algorithm() const override { return key_.digest_algorithm(); }
    morvel::SignatureAlgorithm signature_algorithm() const override {
        return key_.signature_algorithm();
    }

  private:
    morvel::SoftwareSigner key_;
    morvel::SecretText pin_;
};

}  // namespace orvan::test

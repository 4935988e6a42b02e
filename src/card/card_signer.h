#pragma once

#include <cstdint>
#include <memory>

#include "cert/device_signer.h"

namespace orvan::card {

class Pkcs11Module;

// A key on a smart card. The card is asked for it anew for every signature, with one login: a wrong
// PIN costs one of few tries.
class CardSigner final : public cert::DeviceSigner {
  public:
    // `key_id` is the CKA_ID that the certificate and its key share.
    CardSigner(std::shared_ptr<Pkcs11Module> module, std::uint64_t slot_id, Bytes key_id,
               std::vector<Bytes> chain)
        : DeviceSigner(std::move(chain)),
          module_(std::move(module)),
          slot_id_(slot_id),
          key_id_(std::move(key_id)) {}

    bool is_hardware() const override { return true; }
    bool requires_pin() const override { return true; }
    void set_pin(morvel::SecretText pin) override { pin_ = std::move(pin); }
    void forget_pin() override { pin_ = {}; }

    Bytes sign_digest(ByteView digest) const override;

  private:
    std::shared_ptr<Pkcs11Module> module_;
    std::uint64_t slot_id_;
    Bytes key_id_;
    morvel::SecretText pin_;
};

}  // namespace orvan::card

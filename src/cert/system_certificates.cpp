/*
 * Lists the certificates whose keys the system keeps, and loads one of them into the store as a
 * signer. Listing names them by SHA-256 fingerprint, and loading looks that fingerprint up in a
 * freshly read list. Errors of the platform become AppError while listing or loading, and
 * CryptoError while signing.
 */
#include "system_certificates.h"

#include <algorithm>

#include "base/app_error.h"
#include "device_signer.h"
#include "morvel/core/errors.h"
#include "platform/system_keys.h"

namespace orvan::cert {

namespace {

class SystemSigner final : public DeviceSigner {
  public:
    explicit SystemSigner(std::vector<Bytes> chain) : DeviceSigner(std::move(chain)) {}

    Bytes sign_digest(ByteView digest) const override {
        try {
            Bytes value = platform::sign_with_system_key(certificate_der(), digest);
            // An RSA signature is used as it comes; for other keys the value is r and s side by
            // side and has to become a DER sequence.
            return is_rsa() ? value : der_ecdsa_signature(value);
        } catch (const platform::SystemKeyError& error) {
            throw morvel::CryptoError(morvel::CryptoError::Kind::SigningFailed, error.what());
        }
    }
};

std::vector<platform::SystemKey> system_keys() {
    try {
        return platform::list_system_keys();
    } catch (const platform::SystemKeyError& error) {
        throw AppError(error.what());
    }
}

}  // namespace

std::vector<SystemCertificate> list_system_certificates() {
    std::vector<SystemCertificate> certificates;
    for (const platform::SystemKey& key : system_keys()) {
        const auto certificate = morvel::Certificate::parse(key.chain.front());
        // Skips kinds of keys that SystemSigner's constructor would refuse. Keys that are merely
        // unavailable stay in the list, marked as such.
        if (!has_signing_key(certificate)) continue;
        CertificateInfo details = describe_certificate(certificate);
        details.id = details.sha256_fingerprint;
        certificates.push_back({std::move(details), key.is_available});
    }
    return certificates;
}

CertificateInfo load_system_certificate(CertificateStore& store, const std::string& fingerprint) {
    // Not const, because the chain of the key that is found is moved out below.
    std::vector<platform::SystemKey> keys = system_keys();
    const auto key = std::ranges::find_if(keys, [&](const platform::SystemKey& candidate) {
        return sha256_fingerprint(candidate.chain.front()) == fingerprint;
    });
    if (key == keys.end()) {
        throw AppError("System certificate store certificate is no longer available.");
    }
    if (!key->is_available) {
        throw AppError(
            "The private key of this certificate is protected with a password of the system "
            "certificate store and cannot be used.");
    }
    // This has to come before the next line, which moves the chain away.
    CertificateInfo info = describe_certificate(morvel::Certificate::parse(key->chain.front()));
    // The id is now the store's random one, no longer the fingerprint, so loading the same
    // certificate twice gives two separate entries.
    info.id = store.add(std::make_unique<SystemSigner>(std::move(key->chain)));
    return info;
}

}  // namespace orvan::cert

/*
 * Turns the bytes of a key file and its password into a signer in the store, and answers its
 * description under the new id.
 */
#include "certificate_file.h"

#include "base/app_error.h"
#include "morvel/core/errors.h"

namespace orvan::cert {

CertificateInfo load_certificate_file(CertificateStore& store, ByteView file,
                                      const morvel::SecretText& password) {
    try {
        auto signer = std::make_unique<FileSigner>(morvel::load_pkcs12_signer(file, password));
        // Described before the store takes the signer: the move empties the pointer, and a
        // certificate that does not parse leaves nothing behind in the store.
        CertificateInfo info =
            describe_certificate(morvel::Certificate::parse(signer->certificate_der()),
                                 signer->certificate_chain_der().size());
        info.id = store.add(std::move(signer));
        return info;
    } catch (const morvel::CryptoError& error) {
        // Only this kind gets its own text; other CryptoErrors, a wrong password among them, end
        // as BadCertificate.
        if (error.kind() == morvel::CryptoError::Kind::Pkcs8) {
            throw AppError("Keys of this kind cannot be used for signing.");
        }
        throw AppError(AppError::BadCertificate);
    } catch (const morvel::DerError&) {
        throw AppError(AppError::BadCertificate);
    }
}

}  // namespace orvan::cert

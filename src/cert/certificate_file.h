#pragma once

#include "certificate_info.h"
#include "certificate_store.h"

namespace orvan::cert {

// Loads a PKCS#12 or PEM file. Throws BadCertificate for what cannot be read, and another AppError
// for a key that cannot sign here.
CertificateInfo load_certificate_file(CertificateStore& store, ByteView file,
                                      const morvel::SecretText& password);

}  // namespace orvan::cert

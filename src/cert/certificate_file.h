#pragma once

#include "certificate_info.h"
#include "certificate_store.h"

namespace orvan::cert {

// Loads a PKCS#12 or PEM file. Throws BadCertificate for everything that cannot be signed with.
CertificateInfo load_certificate_file(CertificateStore& store, ByteView file,
                                      const morvel::SecretText& password);

}  // namespace orvan::cert

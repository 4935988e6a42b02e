#pragma once

#include "certificate_info.h"
#include "certificate_store.h"

namespace orvan::cert {

// Certificates with keys that the system keeps for the user. They are listed under their
// fingerprints; see platform/system_keys.h for where they are.
struct SystemCertificate {
    CertificateInfo details;
    bool is_available;  // its key can be used
};

// All of these throw AppError.
std::vector<SystemCertificate> list_system_certificates();
CertificateInfo load_system_certificate(CertificateStore& store, const std::string& fingerprint);

}  // namespace orvan::cert

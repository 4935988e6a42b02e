#pragma once

#include <cstdint>

#include "cert/certificate_info.h"
#include "cert/certificate_store.h"
#include "module_cache.h"

namespace orvan::card {

// A certificate that somebody can sign with. Its details' id is its CKA_ID in hexadecimal digits.
struct CardCertificate {
    std::uint64_t slot_id;
    std::string token_label;
    cert::CertificateInfo details;
};

// The module path may be empty: see Pkcs11ModuleCache. Nothing here asks for a PIN. Both throw
// AppError.
std::vector<CardCertificate> list_card_certificates(Pkcs11ModuleCache& modules,
                                                    const std::string& module_path);
cert::CertificateInfo load_card_certificate(Pkcs11ModuleCache& modules,
                                            cert::CertificateStore& store,
                                            const std::string& module_path, std::uint64_t slot_id,
                                            const std::string& certificate_id);

}  // namespace orvan::card

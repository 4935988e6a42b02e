#pragma once

#include <vector>

#include "module.h"
#include "morvel/core/certificate.h"

namespace orvan::card {

struct TokenCertificate {
    Bytes id;  // CKA_ID
    morvel::Certificate certificate;
    bool is_authority;
};

// Whether people keep keys there: others hold the system's list of trusted authorities.
bool is_card(const CK_TOKEN_INFO& token);

// Every X.509 certificate that can be read without a login. Throws Pkcs11Error.
std::vector<TokenCertificate> read_certificates(const Conversation& conversation, CK_SLOT_ID slot);

}  // namespace orvan::card

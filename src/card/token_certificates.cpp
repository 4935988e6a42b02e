/*
 * Reads the X.509 certificates of one token in a session that never logs in, and marks those that
 * belong to authorities. Objects whose value does not parse are left out, while a refused call
 * ends the reading with Pkcs11Error.
 */
#include "token_certificates.h"

#include "morvel/core/errors.h"
#include "morvel/ltv/certificate_role.h"

namespace orvan::card {

namespace {

bool is_authority(const morvel::Certificate& certificate) {
    try {
        return morvel::read_basic_constraints(certificate).ca;
    } catch (const morvel::LtvError&) {  // unreadable: it names no authority
        return false;
    }
}

}  // namespace

// Both flags are needed: a token that asks for no login, or was never initialized, is passed over.
bool is_card(const CK_TOKEN_INFO& token) {
    return (token.flags & CKF_LOGIN_REQUIRED) && (token.flags & CKF_TOKEN_INITIALIZED);
}

std::vector<TokenCertificate> read_certificates(const Conversation& conversation, CK_SLOT_ID slot) {
    const Session session(conversation, slot);
    // The attributes hold pointers to these two variables, so they have to live until find()
    // returns.
    CK_OBJECT_CLASS kind = CKO_CERTIFICATE;
    CK_CERTIFICATE_TYPE type = CKC_X_509;
    CK_ATTRIBUTE wanted[] = {{CKA_CLASS, &kind, sizeof kind},
                             {CKA_CERTIFICATE_TYPE, &type, sizeof type}};
    std::vector<TokenCertificate> certificates;
    for (const CK_OBJECT_HANDLE object : session.find(wanted)) {
        try {
            auto certificate = morvel::Certificate::parse(session.attribute(object, CKA_VALUE));
            // Worked out first, because the next statement moves the certificate away.
            const bool authority = is_authority(certificate);
            certificates.push_back(
                {session.attribute(object, CKA_ID), std::move(certificate), authority});
        } catch (const morvel::DerError&) {
            // Cards have places for certificates that were never filled.
        }
    }
    return certificates;
}

}  // namespace orvan::card

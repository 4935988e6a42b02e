#include "card_signer.h"

#include <algorithm>
#include <optional>

#include "module.h"
#include "morvel/core/errors.h"

namespace orvan::card {

namespace {

[[noreturn]] void fail(const std::string& text) {
    throw morvel::CryptoError(morvel::CryptoError::Kind::SigningFailed, text);
}

// Runs one step of the conversation; its failure gets `words` before it.
template <typename Step>
auto attempt(const char* words, Step step) {
    try {
        return step();
    } catch (const Pkcs11Error& error) {
        fail(words + std::string(error.what()));
    }
}

std::optional<CK_FLAGS> token_flags(const Conversation& card, CK_SLOT_ID slot) {
    try {
        return card.token_info(slot).flags;
    } catch (const Pkcs11Error&) {  // then the login's own error has to do
        return std::nullopt;
    }
}

// The page knows by the mark what to tell about the tries that are left.
std::string pin_mark(CK_RV error, CK_FLAGS flags) {
    if (error == CKR_PIN_LOCKED || (flags & CKF_USER_PIN_LOCKED)) return "[pin-locked] ";
    if (flags & CKF_USER_PIN_FINAL_TRY) return "[pin-final-try] ";
    return error == CKR_PIN_INCORRECT ? "[pin-incorrect] " : "";
}

CK_OBJECT_HANDLE find_key(const Session& session, Bytes id) {
    CK_OBJECT_CLASS kind = CKO_PRIVATE_KEY;
    CK_ATTRIBUTE wanted[] = {{CKA_CLASS, &kind, sizeof kind}, {CKA_ID, id.data(), id.size()}};
    const auto keys = attempt("Private key not found: ", [&] { return session.find(wanted); });
    if (keys.empty()) fail("Private key not found: no matching private key on card");
    return keys.front();
}

// RSA cards pad and sign what they are given: the digest with its algorithm's name (RFC 8017, 9.2).
Bytes digest_info(ByteView digest) {
    const Bytes algorithm = morvel::der_sequence(
        {morvel::der_oid(morvel::oid(morvel::DigestAlgorithm::Sha256)), morvel::der_null()});
    return morvel::der_sequence({algorithm, morvel::der_octet_string(digest)});
}

}  // namespace

Bytes CardSigner::sign_digest(ByteView digest) const {
    if (pin_.view().empty()) fail("A PIN is required to sign.");
    const Conversation card(*module_);
    const auto slots = attempt("Could not list card slots: ", [&] { return card.slots(); });
    if (std::ranges::find(slots, slot_id_) == slots.end()) {
        fail("The smart card is no longer present. Re-insert it and try again.");
    }
    std::optional<Session> session;
    attempt("Could not open a card session: ", [&] { session.emplace(card, slot_id_); });
    try {
        session->log_in(pin_);
    } catch (const Pkcs11Error& error) {
        fail(pin_mark(error.code(), token_flags(card, slot_id_).value_or(0)) +
             "PIN login failed: " + error.what());
    }
    const CK_OBJECT_HANDLE key = find_key(*session, key_id_);
    if (is_rsa()) {
        return attempt("Card RSA signing failed: ",
                       [&] { return session->sign(key, CKM_RSA_PKCS, digest_info(digest)); });
    }
    return cert::der_ecdsa_signature(attempt(
        "Card ECDSA signing failed: ", [&] { return session->sign(key, CKM_ECDSA, digest); }));
}

}  // namespace orvan::card

/*
 * Signs a digest with a private key that stays on a smart card. sign_digest() first makes sure
 * that the slot is there and that the card in it holds the expected certificate, and only then
 * logs in, so that no PIN try is spent on the wrong card. Then it finds the key by its id and
 * signs in the same session, which ends when the function returns or throws. Driver errors become
 * DeviceRefusal, whose kind tells the caller what the user can do about it.
 */
#include "card_signer.h"

#include <algorithm>
#include <optional>

#include "module.h"
#include "token_certificates.h"

namespace orvan::card {

namespace {

using cert::DeviceRefusal;

// Groups the driver's codes by what helps against them. A wrong or locked PIN is missing here
// because login_failure() deals with both before it asks.
AppError::Kind remedy_for(CK_RV error) {
    switch (error) {
        case CKR_PIN_LEN_RANGE:
        case CKR_PIN_INVALID:
            return AppError::PinDoesNotFit;
        case CKR_PIN_EXPIRED:
        case CKR_USER_PIN_NOT_INITIALIZED:
            return AppError::PinNotSet;
        case CKR_DEVICE_REMOVED:
        case CKR_TOKEN_NOT_PRESENT:
        case CKR_SESSION_CLOSED:
        case CKR_SESSION_HANDLE_INVALID:
            return AppError::CardGone;
        default:
            return AppError::Msg;
    }
}

// Runs one step of the conversation; its failure gets `words` before it.
template <typename Step>
auto attempt(const char* words, Step step) {
    try {
        return step();
    } catch (const Pkcs11Error& error) {
        throw DeviceRefusal(words + std::string(error.what()), remedy_for(error.code()));
    }
}

CK_FLAGS token_flags(const Conversation& card, CK_SLOT_ID slot) {
    try {
        return card.token_info(slot).flags;
    } catch (const Pkcs11Error&) {  // then the login's own error has to do
        // No flag set means that login_failure() goes by the error code alone.
        return 0;
    }
}

// Tells of the tries that are left.
DeviceRefusal login_failure(const Pkcs11Error& error, CK_FLAGS flags) {
    const std::string text = std::string("PIN login failed: ") + error.what();
    // The order matters: locked goes before the last try, and that before a wrong PIN. A wrong PIN
    // that leaves one try comes with CKR_PIN_INCORRECT and the final-try flag together, and the
    // user has to hear of the last try.
    if (error.code() == CKR_PIN_LOCKED || (flags & CKF_USER_PIN_LOCKED)) {
        return DeviceRefusal("[pin-locked] " + text, AppError::PinLocked);
    }
    if (flags & CKF_USER_PIN_FINAL_TRY) {
        return DeviceRefusal("[pin-final-try] " + text, AppError::LastPinTry);
    }
    if (error.code() == CKR_PIN_INCORRECT) {
        return DeviceRefusal("[pin-incorrect] " + text, AppError::WrongPin);
    }
    return DeviceRefusal(text, remedy_for(error.code()));
}

// Cards of one issuer all keep their keys under the same id, and a PIN is meant for one card.
void require_certificate(const Conversation& card, CK_SLOT_ID slot, const Bytes& certificate) {
    const auto on_card =
        attempt("Could not read the smart card: ", [&] { return read_certificates(card, slot); });
    const auto is_chosen = [&](const TokenCertificate& found) {
        // Compares the whole certificate, because the id may be the same on another card.
        return found.certificate.der() == certificate;
    };
    if (std::ranges::none_of(on_card, is_chosen)) {
        throw DeviceRefusal(
            "Another smart card is in the reader. Insert the one with the chosen certificate.",
            AppError::CardGone);
    }
}

void log_in(const Conversation& card, CK_SLOT_ID slot, Session& session,
            const morvel::SecretText& pin, CK_USER_TYPE user) {
    try {
        session.log_in(pin, user);
    } catch (const Pkcs11Error& error) {
        // The flags are read after the failed login, so that they already count this try.
        throw login_failure(error, token_flags(card, slot));
    }
}

// Takes the id by value because CK_ATTRIBUTE wants a pointer that is not const. The certificate
// has the same id as the key, so the class has to be asked for as well. Must follow the login:
// cards commonly hide private keys until then.
CK_OBJECT_HANDLE find_key(const Session& session, Bytes id) {
    CK_OBJECT_CLASS kind = CKO_PRIVATE_KEY;
    CK_ATTRIBUTE wanted[] = {{CKA_CLASS, &kind, sizeof kind}, {CKA_ID, id.data(), id.size()}};
    const auto keys = attempt("Private key not found: ", [&] { return session.find(wanted); });
    if (keys.empty()) {
        throw DeviceRefusal("Private key not found: no matching private key on card");
    }
    return keys.front();
}

// RSA cards pad and sign what they are given: the digest with its algorithm's name (RFC 8017, 9.2).
Bytes digest_info(ByteView digest) {
    const Bytes algorithm = morvel::der_sequence(
        {morvel::der_oid(morvel::oid(morvel::DigestAlgorithm::Sha256)), morvel::der_null()});
    return morvel::der_sequence({algorithm, morvel::der_octet_string(digest)});
}

// Keys for qualified signatures want the PIN once more for each one.
bool wants_pin_again(const Session& session, CK_OBJECT_HANDLE key) {
    try {
        const Bytes value = session.attribute(key, CKA_ALWAYS_AUTHENTICATE);
        // An empty value means that the key has no such attribute, which counts as no.
        return !value.empty() && value.front() != CK_FALSE;
    } catch (const Pkcs11Error&) {  // a driver that doesn't know the question doesn't ask again
        return false;
    }
}

}  // namespace

Bytes CardSigner::sign_digest(ByteView digest) const {
    if (pin_.view().empty()) throw DeviceRefusal("A PIN is required to sign.");
    const Conversation card(*module_);
    const auto slots = attempt("Could not list card slots: ", [&] { return card.slots(); });
    if (std::ranges::find(slots, slot_id_) == slots.end()) {
        throw DeviceRefusal("The smart card is no longer present. Re-insert it and try again.",
                            AppError::CardGone);
    }
    require_certificate(card, slot_id_, certificate_der());
    // Optional because the session is made inside the lambda of attempt() but has to outlive it.
    std::optional<Session> session;
    attempt("Could not open a card session: ", [&] { session.emplace(card, slot_id_); });
    log_in(card, slot_id_, *session, pin_, CKU_USER);
    const CK_OBJECT_HANDLE key = find_key(*session, key_id_);

    const char* const failure =
        is_rsa() ? "Card RSA signing failed: " : "Card ECDSA signing failed: ";
    // Asked before the signature begins, so that no other request comes between its steps.
    const bool is_pin_due = wants_pin_again(*session, key);
    attempt(failure, [&] { session->begin_signature(key, is_rsa() ? CKM_RSA_PKCS : CKM_ECDSA); });
    // PKCS#11 accepts this login only between C_SignInit and C_Sign, so it can neither move up to
    // the first login nor come after finish_signature().
    if (is_pin_due) log_in(card, slot_id_, *session, pin_, CKU_CONTEXT_SPECIFIC);
    const Bytes input = is_rsa() ? digest_info(digest) : Bytes(digest.begin(), digest.end());
    const Bytes value = attempt(failure, [&] { return session->finish_signature(input); });
    // For ECDSA the card returns the two numbers r and s side by side, 64 bytes for a 256-bit
    // curve. Signature formats want them as a DER sequence.
    return is_rsa() ? value : cert::der_ecdsa_signature(value);
}

}  // namespace orvan::card

/*
 * Lists the certificates on smart cards that can sign, and turns a chosen one into a CardSigner in
 * the certificate store. A listed certificate is named by its slot and its hexadecimal id, and
 * load_card_certificate() takes both back. It reads the card afresh, since the card may have
 * changed in the meantime. The signer also gets a chain of issuers, gathered from the card and
 * from a folder beside the program.
 */
#include "card_certificates.h"

#include <algorithm>
#include <filesystem>
#include <iterator>

#include "base/app_error.h"
#include "base/file.h"
#include "card_signer.h"
#include "morvel/core/errors.h"
#include "morvel/core/raw_signature.h"
#include "token_certificates.h"

namespace orvan::card {

namespace {

using morvel::Certificate;

// The id is the link from a certificate to its private key, which CardSigner looks up by it.
// Without one the key could not be found.
bool can_sign(const TokenCertificate& found) {
    return !found.is_authority && !found.id.empty() && cert::has_signing_key(found.certificate);
}

// Leaves the id to the callers, which set different ones: the card's id in the list, the store's
// id once loaded.
cert::CertificateInfo describe(const Certificate& certificate) {
    cert::CertificateInfo info = cert::describe_certificate(certificate);
    info.is_hardware = true;
    info.requires_pin = true;
    return info;
}

// What cards leave out: certificates of the authorities that issue identity cards, which a packager
// puts into "certs/mup" beside the program.
std::vector<Certificate> installed_authorities() {
    std::vector<Certificate> authorities;
    std::error_code error;
    const auto folder =
        std::filesystem::read_symlink("/proc/self/exe", error).parent_path() / "certs" / "mup";
    // With an error code, a missing folder gives an empty range instead of an exception, so the
    // folder is optional.
    for (const auto& file : std::filesystem::directory_iterator(folder, error)) {
        if (!file.is_regular_file()) continue;
        try {
            std::ranges::move(Certificate::parse_file(read_file(file.path())),
                              std::back_inserter(authorities));
        } catch (const morvel::DerError&) {
            // Another file, such as a note on where they come from.
        } catch (const FileError&) {
            // The chain is shorter without it; signing can still download the issuer.
        }
    }
    return authorities;
}

// The certificate and its issuers, as far as they are known.
std::vector<Bytes> chain_of(const Certificate& certificate, std::vector<TokenCertificate> on_card) {
    std::vector<Certificate> authorities = installed_authorities();
    for (TokenCertificate& found : on_card) {
        if (found.is_authority) authorities.push_back(std::move(found.certificate));
    }
    // The chain starts with the signer's own certificate and climbs from there. If A was issued by
    // B and B by the root R, it becomes A, B, R and ends because R is self-issued. If B is not
    // known, it is just A.
    std::vector<Bytes> chain{certificate.der()};
    Certificate last = certificate;
    while (!last.self_issued()) {
        const auto issuer = std::ranges::find_if(authorities, [&](const Certificate& authority) {
            return has_issued(authority, last) &&
                   std::ranges::find(chain, authority.der()) == chain.end();
        });
        if (issuer == authorities.end()) break;
        last = *issuer;
        chain.push_back(last.der());
    }
    return chain;
}

}  // namespace

std::vector<CardCertificate> list_card_certificates(Pkcs11ModuleCache& modules,
                                                    const std::string& module_path) {
    const auto module = modules.load(module_path);
    const Conversation conversation(*module);
    std::vector<CardCertificate> certificates;
    std::vector<CK_SLOT_ID> slots;
    try {
        slots = conversation.slots();
    } catch (const Pkcs11Error& error) {
        // Without slots there is nothing to show, so this failure is reported, unlike that of a
        // single card below.
        throw AppError(std::string("Could not list card slots: ") + error.what());
    }
    for (const CK_SLOT_ID slot : slots) {
        try {
            const CK_TOKEN_INFO token = conversation.token_info(slot);
            if (!is_card(token)) continue;
            for (const TokenCertificate& found : read_certificates(conversation, slot)) {
                if (!can_sign(found)) continue;
                cert::CertificateInfo details = describe(found.certificate);
                details.id = hex_lower(found.id);
                certificates.push_back({slot, padded_text(token.label), std::move(details)});
            }
        } catch (const Pkcs11Error&) {
            // One bad card must not hide the others. The scan report tells what is wrong with it.
        }
    }
    return certificates;
}

cert::CertificateInfo load_card_certificate(Pkcs11ModuleCache& modules,
                                            cert::CertificateStore& store,
                                            const std::string& module_path, std::uint64_t slot_id,
                                            const std::string& certificate_id) {
    const auto module = modules.load(module_path);
    std::vector<TokenCertificate> found;
    try {
        found = read_certificates(Conversation(*module), slot_id);
    } catch (const Pkcs11Error& error) {
        throw AppError(std::string("Could not read the smart card: ") + error.what());
    }
    // Applies the same filter and the same spelling of the id as the list, so what was listed is
    // found again while the card is unchanged.
    const auto chosen = std::ranges::find_if(found, [&](const TokenCertificate& candidate) {
        return can_sign(candidate) && hex_lower(candidate.id) == certificate_id;
    });
    if (chosen == found.end()) throw AppError("The certificate is no longer on the smart card.");
    cert::CertificateInfo info = describe(chosen->certificate);
    // From here on the certificate goes by the store's id and not by the card's. chain_of() gets a
    // copy of `found` and moves certificates out of that copy, so `chosen` stays valid.
    info.id = store.add(std::make_unique<CardSigner>(module, slot_id, chosen->id,
                                                     chain_of(chosen->certificate, found)));
    return info;
}

}  // namespace orvan::card

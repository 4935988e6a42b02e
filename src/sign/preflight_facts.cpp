/*
 * Collects the document's bytes, its size in pages and characters, its existing time-stamps and
 * the chosen certificate into one set of facts. The bytes have to be fetched before the signatures
 * are looked at, because that step reads them from the facts. A document that cannot take a
 * signature is itself a fact and is recorded as such, whereas an AppError from the other steps
 * reaches the caller.
 */
#include "preflight_facts.h"

#include <algorithm>

#include "base/app_error.h"
#include "document_bytes.h"
#include "pdf/handlers/signed_pages.h"
#include "pdf/handlers/text_export.h"
#include "signable.h"

namespace orvan::sign {

namespace {

// Without the line ends and page breaks that only the export puts between texts.
std::uint64_t count_characters(const std::string& text) {
    // Counts UTF-8 characters by leaving out continuation octets, whose top bits are 10: "é" is C3
    // A9 and counts once. Spaces are counted.
    return static_cast<std::uint64_t>(std::ranges::count_if(text, [](unsigned char octet) {
        const bool begins_character = (octet & 0xC0) != 0x80;
        return begins_character && octet != '\n' && octet != '\r' && octet != '\f';
    }));
}

void look_at_signatures(pdf::Engine& engine, portal_signing::PreflightFacts& facts) {
    try {
        const SignedFile file{.bytes = facts.document,
                              .comparer = pdf::signed_pages_comparer(engine)};
        for (const CheckedSignature& older : require_signable(file, "")) {
            const morvel::SignatureVerification& signature = older.verification;
            if (signature.subfilter_kind != morvel::SubFilterKind::EtsiRfc3161) continue;
            facts.timestamps.push_back(
                {signature.signer_certificate.value(), signature.stated_timestamp_time.value()});
        }
    } catch (const AppError&) {
        // require_signable has thrown before the loop could begin, so no time-stamps were added.
        facts.takes_signature = false;  // signing says why
    }
}

}  // namespace

portal_signing::PreflightFacts gather_preflight_facts(
    pdf::Engine& engine, cert::CertificateStore& certificates,
    const portal_signing::PreflightRequest& request) {
    portal_signing::PreflightFacts facts;
    facts.document = document_to_sign(engine, request.document_id);
    facts.page_count =
        engine.request(pdf::RequestKind::ReadDocument, request.document_id,
                       [](pdf::EngineDocument& document) { return document.page_sizes().size(); });
    facts.character_count =
        count_characters(pdf::export_document_text(engine, request.document_id));
    look_at_signatures(engine, facts);
    certificates.read(request.certificate_id, [&](const cert::SignerKind& signer) {
        facts.certificate_chain = signer.certificate_chain_der();
        facts.is_hardware_key = signer.is_hardware();
    });
    return facts;
}

}  // namespace orvan::sign

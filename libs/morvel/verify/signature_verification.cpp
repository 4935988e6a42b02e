/*
 * Checks one extracted signature against the file's bytes and gathers the outcome in a
 * SignatureVerification. verify_signature() tests the byte range first, then sends document
 * time-stamps to verify_timestamp() and the rest to verify_cms(), which also looks at an embedded
 * time-stamp and at the signer's certificate. The steps share the result and build on one another,
 * so their order matters. The try blocks turn VerifyError and TrustError into findings and states,
 * and judge() reduces these to one status at the end.
 */
#include "signature_verification.h"

#include <algorithm>

#include "../core/errors.h"
#include "../core/raw_signature.h"
#include "base/unicode.h"
#include "pdfobj/text_string.h"
#include "signature_contents.h"
#include "timestamp.h"

namespace morvel {

namespace {

// "2026-03-01T09:05:00+00:00"
std::string rfc3339_text(UtcTime time) {
    // Relies on display_text() ending in a single character for the zone, which gives way to the
    // numeric offset.
    std::string text = display_text(time);
    text.pop_back();
    return text + "+00:00";
}

void append(std::vector<std::string>& findings, const std::vector<std::string>& more) {
    findings.insert(findings.end(), more.begin(), more.end());
}

// The order of the tests decides. A digest that differs skips the three open answers, so an absent
// certificate cannot excuse it. If the signature over the attributes verifies all the same, the
// outcome here can still be Valid; judge() asks for message_digest_matches separately.
CmsOutcome judge_cms(const CmsCheckResult& cms) {
    using Kind = CmsOutcome::Kind;
    if (!cms.has_signed_attributes && !cms.message_digest_differs) {
        return {Kind::Indeterminate, "direct CMS signature without signed attributes"};
    }
    // Without a certificate or a known algorithm the question stays open, unless the digest
    // differs.
    if (!cms.message_digest_differs && !cms.signer_certificate) {
        return {Kind::Indeterminate, "signer certificate not found in embedded certificates"};
    }
    if (!cms.message_digest_differs && cms.unsupported_algorithm) {
        return {Kind::Indeterminate, *cms.unsupported_algorithm};
    }
    if (!cms.signature_verified) {
        const auto finding = std::ranges::find_if(cms.findings, [](const std::string& text) {
            return text.find("signature") != std::string::npos;
        });
        return {Kind::Invalid, finding == cms.findings.end() ? "unknown" : *finding};
    }
    if (!cms.algorithm_protection_ok) {
        return {Kind::Invalid, "CMS Algorithm Protection mismatch (RFC 6211)"};
    }
    // A binding that is merely undecided passes here; check_signer() takes it into account for
    // is_signer_exchangeable.
    if (cms.certificate_binding == Answer::No) {
        return {Kind::Invalid, "the signature was not made for this certificate"};
    }
    return {Kind::Valid, {}};
}

// Goes by the same order as judge_cms(), so that the obstacle fits the outcome. A signature
// without signed attributes can stay Indeterminate with no obstacle at all, when its certificate
// is there and its algorithm is known.
CmsOutcome::Obstacle obstacle_of(const CmsCheckResult& cms) {
    using Obstacle = CmsOutcome::Obstacle;
    if (cms.message_digest_differs) return Obstacle::None;
    if (!cms.signer_certificate) return Obstacle::NoCertificate;
    return cms.unsupported_algorithm ? Obstacle::UnknownAlgorithm : Obstacle::None;
}

// Keeps two times apart: the stated one is set whenever the stamp has a time, timestamp_time just
// for a fully verified stamp. The certificate is judged at the second, so an unproven time must
// not get in there.
void take_timestamp(const TimestampCheckResult& check, SignatureVerification& result) {
    append(result.findings, check.findings);
    if (!check.gen_time) return;
    result.stated_timestamp_time = check.gen_time;
    result.timestamp_time_text = rfc3339_text(*check.gen_time);
    if (check.fully_verified()) result.timestamp_time = check.gen_time;
}

void check_signature_timestamp(const VerifyOptions& options, SignatureVerification& result) {
    if (!result.timestamp_token) return;
    if (!options.timestamp_store) {
        result.findings.push_back("signature timestamp present but no TSA trust store configured");
        return;
    }
    try {
        const TimestampCheckResult check =
            verify_timestamp_token(*result.timestamp_token, result.signature_value,
                                   options.timestamp_store->anchors, options.now);
        take_timestamp(check, result);
        // verify_cms() gave the higher level for the mere presence of a stamp, and one that does
        // not hold cannot carry it. An unknown algorithm disproves nothing, so the level stays.
        if (result.pades_level == PadesLevel::BaselineT && !check.holds() &&
            !check.unsupported_algorithm) {
            result.pades_level = PadesLevel::BaselineB;
        }
        if (!result.timestamp_time) {
            result.findings.push_back("signature timestamp present but not fully verified");
        }
    } catch (const VerifyError& error) {
        result.findings.push_back(std::string("signature timestamp verification failed: ") +
                                  error.what());
    }
}

// The kinds with a state of their own go without text, as check_chain() has put the message among
// the findings already.
ChainStatus chain_status(const TrustError& error) {
    using Kind = ChainStatus::Kind;
    switch (error.kind()) {
        case TrustError::Kind::ChainBroken:
            return {Kind::ChainIncomplete, {}};
        case TrustError::Kind::NotYetValid:
            return {Kind::NotYetValid, {}};
        case TrustError::Kind::Expired:
            return {Kind::Expired, {}};
        case TrustError::Kind::UntrustedRoot:
            return {Kind::UntrustedRoot, {}};
        default:
            return {Kind::Error, error.what()};
    }
}

void check_revocation(const VerifyOptions& options, const std::vector<Certificate>& pool,
                      SignatureVerification& result) {
    RevocationData data = collect_revocation_data(
        *result.signer_certificate, pool, *options.signature_store, options.revocation_options,
        options.ocsp_fetcher, options.crl_fetcher, result.timestamp_time);
    const auto overall = data.overall.kind;
    const bool has_anchor = data.trust_anchor_subject.has_value();
    if (overall == RevocationStatus::Kind::Revoked) {
        result.chain_status = {ChainStatus::Kind::Revoked, display_text(data.overall)};
    } else if (overall == RevocationStatus::Kind::Invalid) {
        result.chain_status = {ChainStatus::Kind::Error, display_text(data.overall)};
    } else {
        // Any other kind of revocation status leaves the decision to the anchor; the status itself
        // is kept in result.revocation.
        result.trusted = has_anchor;
        result.chain_status.kind =
            has_anchor ? ChainStatus::Kind::Trusted : ChainStatus::Kind::UntrustedRoot;
    }
    append(result.findings, data.messages);
    result.trust_anchor_subject = std::move(data.trust_anchor_subject);
    result.revocation = std::move(data.overall);
}

void check_chain(const VerifyOptions& options, const std::vector<Certificate>& pool,
                 SignatureVerification& result) {
    // A trusted time-stamp proves that the signature is that old, so the certificate has to have
    // been good then; that it has expired since does not matter.
    const UtcTime time = result.timestamp_time.value_or(options.now);
    try {
        const Certificate& anchor =
            verify_signer(options.signature_store->anchors, *result.signer_certificate, pool, time);
        result.trusted = true;
        result.trust_anchor_subject = anchor.subject_text();
        result.chain_status.kind = ChainStatus::Kind::Trusted;
    } catch (const TrustError& error) {
        result.findings.push_back(std::string("chain verification failed: ") + error.what());
        result.chain_status = chain_status(error);
    }
}

// Without a trusted time-stamp there is only the signer's claim: anybody can add another stamp,
// with any time, to what somebody has signed.
std::optional<UtcTime> known_signing_time(const SignatureVerification& signature) {
    // Goes from the best proof to the weakest: the verified stamp, the time in the CMS attributes,
    // then /M. A date in /M that cannot be parsed gives no time, and the validity period is then
    // not judged.
    if (signature.timestamp_time) return signature.timestamp_time;
    if (signature.signing_time_attribute) return signature.signing_time_attribute;
    if (!signature.signing_time_text) return std::nullopt;
    const auto seconds = orvan::pdfobj::parse_pdf_date(*signature.signing_time_text);
    if (!seconds) return std::nullopt;
    return UtcTime(std::chrono::seconds(*seconds));
}

// Whoever the issuer is: by the signature's own account, the certificate was no good any more.
void check_validity_period(SignatureVerification& result) {
    const std::optional<UtcTime> time = known_signing_time(result);
    if (!time) return;
    const Certificate& signer = *result.signer_certificate;
    // A time exactly on either limit counts as valid. Just the kind is replaced, so the text "no
    // trust store" from check_signer() stays beside it.
    if (*time > signer.not_after()) {
        result.chain_status.kind = ChainStatus::Kind::Expired;
        result.findings.push_back("signer certificate had expired when it was used (not_after: " +
                                  display_text(signer.not_after()) + ")");
    } else if (*time < signer.not_before()) {
        result.chain_status.kind = ChainStatus::Kind::NotYetValid;
        result.findings.push_back(
            "signer certificate was not valid yet when it was used "
            "(not_before: " +
            display_text(signer.not_before()) + ")");
    }
}

bool is_signed_by_itself(const Certificate& certificate) {
    try {
        verify_certificate_signature(certificate, certificate);
        return true;
    } catch (const TrustError&) {
        return false;
    }
}

void check_signer(const VerifyOptions& options, SignatureVerification& result) {
    if (!result.signer_certificate) {
        result.findings.push_back("no signer certificate found — cannot validate chain");
        return;
    }
    if (!options.signature_store) {
        result.chain_status = {ChainStatus::Kind::Error, "no trust store"};
        // Has to follow the assignment above, which would wipe out an Expired or NotYetValid set
        // before it.
        check_validity_period(result);
        result.findings.push_back("no signature trust store configured");
    } else {
        // The store's certificates join the embedded ones, so a chain can also close over links
        // that the signature does not bring along.
        std::vector<Certificate> pool = result.embedded_certificates;
        const std::vector<Certificate>& more = options.signature_store->certificates;
        pool.insert(pool.end(), more.begin(), more.end());
        (options.check_revocation ? check_revocation : check_chain)(options, pool, result);
    }
    // Has to wait for the chain check, which fills in trust_anchor_subject. A certificate signed
    // with its own key is exempt: the holder of that key made it, whereas some other issuer could
    // put any name to a key it does not hold.
    result.is_signer_exchangeable = result.certificate_binding != Answer::Yes &&
                                    !result.trust_anchor_subject &&
                                    !is_signed_by_itself(*result.signer_certificate);
    if (result.is_signer_exchangeable) {
        result.findings.push_back(
            "the signer's name proves nothing: neither the signature nor a trusted issuer vouches "
            "for the certificate");
    }
}

void verify_cms(const VerifyOptions& options, const ExtractedSignature& signature,
                const std::optional<SignedSpans>& spans, SignatureVerification& result) {
    try {
        CmsCheckResult cms = verify_cms_signature(
            signature.contents, spans, signature.subfilter_kind == SubFilterKind::AdbePkcs7Sha1);
        append(result.findings, cms.findings);
        // Judged before the members are moved out below, since both functions look at the
        // certificate. The obstacle comes second because this assignment replaces the whole
        // outcome.
        result.cms_check = judge_cms(cms);
        result.cms_check.obstacle = obstacle_of(cms);
        result.message_digest_matches = cms.message_digest_matches;
        result.signer_certificate = std::move(cms.signer_certificate);
        result.embedded_certificates = std::move(cms.certificates);
        result.certificate_binding = cms.certificate_binding;
        result.signature_value = std::move(cms.signature_value);
        result.signature_algorithm = std::move(cms.signature_algorithm);
        result.signing_time_attribute = cms.signing_time_attribute;
        result.timestamp_token = std::move(cms.timestamp_token);
    } catch (const VerifyError& error) {
        result.findings.push_back(std::string("CMS verification error: ") + error.what());
        // If verify_cms_signature() throws, nothing has been taken over: the stamp check below
        // returns at once, and check_signer() notes that there is no certificate.
        result.cms_check = {CmsOutcome::Kind::Invalid, error.what()};
    }
    if (result.signer_certificate)
        result.signer_subject = result.signer_certificate->subject_text();
    if (signature.subfilter_kind == SubFilterKind::EtsiCadesDetached) {
        result.pades_level = result.timestamp_token ? PadesLevel::BaselineT : PadesLevel::BaselineB;
    }
    // The stamp goes before the signer, because the certificate checks read timestamp_time.
    check_signature_timestamp(options, result);
    check_signer(options, result);
}

void verify_timestamp(const VerifyOptions& options, const ExtractedSignature& signature,
                      const std::optional<SignedSpans>& spans, SignatureVerification& result) {
    result.pades_level = PadesLevel::DocumentTimestamp;
    // An empty list of anchors serves in place of the store, so that the stamp's signature and
    // imprint are still checked without one.
    static const std::vector<Certificate> nobody;
    if (!options.timestamp_store) {
        result.findings.push_back("doc timestamp present but no TSA trust store configured");
    }
    try {
        const TimestampCheckResult check = verify_document_timestamp(
            signature.contents, spans,
            options.timestamp_store ? options.timestamp_store->anchors : nobody, options.now);
        take_timestamp(check, result);
        if (!check.fully_verified()) {
            result.findings.push_back("doc timestamp present but not fully verified");
        }
        // cms_check speaks of the stamp's own signature alone; imprint and chain go into
        // message_digest_matches and trusted, where judge() reads them as for other signatures. A
        // good stamp over a different digest is thus Valid here and Invalid in the end.
        if (check.unsupported_algorithm) {
            result.cms_check = {CmsOutcome::Kind::Indeterminate, *check.unsupported_algorithm,
                                CmsOutcome::Obstacle::UnknownAlgorithm};
        } else if (check.signature_verified) {
            result.cms_check = {CmsOutcome::Kind::Valid, {}};
        } else {
            result.cms_check = {CmsOutcome::Kind::Invalid, "TSA signature verification failed"};
        }
        result.message_digest_matches = check.imprint_verified;
        result.trusted = check.chain_verified;
        result.signer_subject = check.tsa_subject;
        result.signer_certificate = check.tsa_certificate;
        result.chain_status.kind = check.chain_verified ? ChainStatus::Kind::Trusted
                                   : check.tsa_subject  ? ChainStatus::Kind::UntrustedRoot
                                                        : ChainStatus::Kind::ChainIncomplete;
    } catch (const VerifyError& error) {
        result.findings.push_back(std::string("doc timestamp verification error: ") + error.what());
        result.cms_check = {CmsOutcome::Kind::Invalid, error.what()};
    }
}

// The digest does not tell where the gap is. If it could be moved, any text that reads as a
// hexadecimal string could be put into the signed content; the signature's own value is harmless.
bool gap_holds(ByteView file, const ExtractedSignature& signature) {
    // Spans that touch, as in [0 1000 1000 500], leave no bytes out between them, so there is
    // nothing to compare.
    if (signature.byte_range[1] == signature.byte_range[2]) return true;
    const Bytes value = value_in_gap(file, signature.byte_range);
    // The value in the gap still has its padding, so just its start has to agree. The size test
    // comes first, or std::equal() could read past the end of a shorter value.
    return value.size() >= signature.contents.size() &&
           std::equal(signature.contents.begin(), signature.contents.end(), value.begin());
}

// An open outcome goes before the digest, so an unknown algorithm gives INDETERMINATE even where
// no match was established. An expired or revoked certificate does not make the signature invalid
// by itself: it leaves trusted unset, which ends as VALID (untrusted).
SignatureStatus judge(const SignatureVerification& result) {
    if (!result.byte_range_intact || result.cms_check.kind == CmsOutcome::Kind::Invalid) {
        return SignatureStatus::Invalid;
    }
    if (result.cms_check.kind == CmsOutcome::Kind::Indeterminate) {
        return SignatureStatus::Indeterminate;
    }
    if (!result.message_digest_matches) return SignatureStatus::Invalid;
    return result.trusted ? SignatureStatus::Valid : SignatureStatus::ValidUntrusted;
}

}  // namespace

std::string_view display_text(SignatureStatus status) {
    // Indexed by the enumerator's value, so the texts have to keep the order in which
    // SignatureStatus declares them.
    constexpr std::string_view texts[] = {"VALID", "VALID (untrusted)", "INVALID", "INDETERMINATE"};
    return texts[static_cast<std::size_t>(status)];
}

std::string status_text(SignatureStatus status, const std::vector<std::string>& findings) {
    std::string text(display_text(status));
    // Two findings give "INVALID: a; b"; without findings the bare status remains.
    const char* separator = ": ";
    for (const std::string& finding : findings) {
        text += separator + orvan::seen_text(finding);
        separator = "; ";
    }
    return text;
}

SignatureVerification verify_signature(const VerifyOptions& options, ByteView file,
                                       const ExtractedSignature& signature) {
    SignatureVerification result;
    result.field_name = signature.field_name;
    result.byte_range = signature.byte_range;
    result.subfilter_kind = signature.subfilter_kind;
    result.subfilter = signature.subfilter;
    result.reason = signature.reason;
    result.signing_time_text = signature.signing_time;

    const IntegrityResult integrity = check_byte_range_integrity(file, signature.byte_range);
    result.findings = integrity.findings;
    // The gap is compared just for an intact range, since value_in_gap() takes its position from
    // these numbers.
    if (integrity.intact() && !gap_holds(file, signature)) {
        result.findings.push_back(
            "ByteRange gap does not hold the signature; possible signature wrapping attack");
    }
    // Has to be settled here, while the findings concern the byte range alone. Those that the
    // checks below add would make the range look broken.
    result.byte_range_intact = result.findings.empty();
    result.covers_whole_file = integrity.covers_whole_file;

    if (signature.subfilter_kind == SubFilterKind::EtsiRfc3161) {
        verify_timestamp(options, signature, integrity.spans, result);
    } else {
        verify_cms(options, signature, integrity.spans, result);
    }
    // Comes last, as it reads what the steps above have set; the summary then takes in the
    // findings of them all.
    result.status = judge(result);
    result.summary = status_text(result.status, result.findings);
    return result;
}

}  // namespace morvel

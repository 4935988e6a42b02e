/*
 * Judges time-stamp tokens, which are CMS messages whose signed content is a TSTInfo. The token
 * over a signature value and the one that stamps a whole document share one path, check(), and
 * differ in their wording and in where the digest of the stamped bytes comes from. That path looks
 * at the authority first, then reads the statement, then holds its time against the authority's
 * certificate and its imprint against the digest. Problems gather as findings while the flags of
 * the result stay false, so that one failed check does not hide the others. A statement that
 * cannot be read ends the check with a VerifyError instead.
 */
#include "timestamp.h"

#include <openssl/objects.h>

#include <algorithm>

#include "../core/errors.h"
#include "../core/oids.h"
#include "../ltv/certificate_role.h"
#include "../trust/path_rules.h"
#include "../trust/trust_store.h"
#include "../tsp/tst_info.h"
#include "received_cms.h"

namespace morvel {

namespace {

constexpr std::string_view tst_info_oid = "1.2.840.113549.1.9.16.1.4";

// How the two kinds of time-stamps word their problems.
struct StampWording {
    ReceivedCms::Wording cms;
    std::string error;    // before what ends the check
    // Empty for a signature's token, so its findings start with the problem itself, while those of
    // a document time-stamp start with "doc timestamp: ".
    std::string finding;  // before what is found on the way
    std::string signer_not_found;
    std::string imprint_mismatch;
    std::string expected_hint;
};

const StampWording token_wording{
    .cms = {.content_info = "failed to parse timestamp token ContentInfo: ",
            .prefix = "timestamp token: ",
            .no_signer = "timestamp token: no signer infos"},
    .error = "timestamp token: ",
    .finding = "",
    .signer_not_found = "TSA signer certificate not found in timestamp token",
    .imprint_mismatch = "TSTInfo messageImprint hash mismatch",
    .expected_hint = "",
};

const StampWording document_wording{
    .cms = {.content_info = "doc timestamp: failed to parse ContentInfo: ",
            .prefix = "doc timestamp: ",
            .no_signer = "doc timestamp: no signer infos"},
    .error = "doc timestamp: ",
    .finding = "doc timestamp: ",
    .signer_not_found = "doc timestamp: TSA signer certificate not found",
    .imprint_mismatch = "doc timestamp: TSTInfo messageImprint mismatch",
    .expected_hint = " (byte-range hash)",
};

VerifyError timestamp_failure(const std::string& text) {
    return VerifyError(VerifyError::Kind::CmsVerification, text);
}

// The signature covers the signed attributes only; these have to name the statement, or anybody
// could put another time into a genuine token. Empty when they do.
std::string statement_problem(const ReceivedCms& cms) {
    const Attributes& attributes = cms.signer().signed_attributes;
    const auto type = attributes.find(content_type_oid);
    // The type is asked for twice: the message states it outside the signature, the attribute
    // inside. The test for a missing attribute has to come before the attribute is read.
    if (cms.content_type() != tst_info_oid || !type ||
        read_oid(read_der_tlv(*type).value) != tst_info_oid) {
        return "the signed content is not a TSTInfo";
    }
    const auto digest = attributes.find(message_digest_oid);
    if (!digest || !cms.content()) return "the TSTInfo is not signed";
    const std::string oid = cms.signer().digest_oid();
    const auto algorithm = digest_algorithm_from_oid(oid);
    if (!algorithm) {
        // Thrown rather than returned as a problem, so that check_authority() can record the
        // algorithm as unsupported: the digest was not found wrong, it could not be computed.
        throw TrustError(TrustError::Kind::UnsupportedAlgorithm, "hash algorithm OID: " + oid);
    }
    if (!std::ranges::equal(read_der_tlv(*digest).value,
                            compute_digest(*algorithm, *cms.content()))) {
        return "the TSTInfo is not the one that was signed";
    }
    return {};
}

// Fills in the authority, signature_verified and chain_verified. The signature and the chain are
// tried separately, so an untrusted authority can still have a verified signature, and the other
// way round. Without the authority's certificate both flags stay false.
void check_authority(const ReceivedCms& cms, const StampWording& kind,
                     const std::vector<Certificate>& anchors, UtcTime time,
                     TimestampCheckResult& result) {
    const std::optional<Certificate> authority = cms.find_signer_certificate();
    if (!authority) {
        result.findings.push_back(kind.signer_not_found);
        return;
    }
    result.tsa_subject = authority->subject_text();
    result.tsa_certificate = authority;
    const auto finding = [&](const char* what, const std::string& problem) {
        result.findings.push_back(kind.finding + what + problem);
    };
    try {
        cms.verify_signer_info_signature(*authority);
        std::string problem = statement_problem(cms);
        const auto purposes = stated_purposes(*authority);
        // A certificate for which no purposes are returned is refused like one that names others:
        // time-stamping has to be stated. An earlier problem is kept, since there is room for one.
        if (problem.empty() && (!purposes || !purposes->contains(NID_time_stamp))) {
            problem = "the certificate is not meant for time-stamping";
        }
        // Stands for three things at once: the signature fits the certificate, it covers this very
        // TSTInfo, and the certificate may be used for time-stamping.
        result.signature_verified = problem.empty();
        if (!problem.empty()) finding("TSA signature verification failed: ", problem);
    } catch (const TrustError& error) {
        finding("TSA signature verification failed: ", error.what());
        if (error.kind() == TrustError::Kind::UnsupportedAlgorithm) {
            result.unsupported_algorithm = error.what();
        }
    } catch (const std::runtime_error& error) {  // VerifyError, DerError
        finding("TSA signature verification failed: ", error.what());
    }
    try {
        // The chain is judged at the caller's `time`, not at the time that the token states;
        // check_validity_period() deals with that one, and just for the authority's own
        // certificate.
        verify_chain_against_trust_store(
            anchors, build_certificate_chain(*authority, cms.certificates()), time);
        check_signing_usage(*authority);
        result.chain_verified = true;
    } catch (const MorvelError& error) {
        finding("TSA certificate chain verification failed: ", error.what());
    }
}

// Who gets hold of an old key could state any time with it.
void check_validity_period(const StampWording& kind, TimestampCheckResult& result) {
    // Without a certificate was_valid_then stays false, and check_authority() has already reported
    // why. The stated time is read unasked below, so check() has to set it before it calls this.
    if (!result.tsa_certificate) return;
    const Certificate& authority = *result.tsa_certificate;
    // Both ends of the period belong to it: a stamp made in the very second of not_after() still
    // counts, one made a second later had expired.
    const bool has_expired = *result.gen_time > authority.not_after();
    result.was_valid_then = !has_expired && *result.gen_time >= authority.not_before();
    if (result.was_valid_then) return;
    result.findings.push_back(kind.finding + "TSA certificate " +
                              (has_expired ? "had expired" : "was not valid yet") +
                              " when it was used");
}

// `digest` gives the digest of the stamped bytes, empty when they are out of reach.
template <typename Digest>
TimestampCheckResult check(ByteView token, const StampWording& kind, const Digest& digest,
                           const std::vector<Certificate>& anchors, UtcTime time) {
    const ReceivedCms cms(token, kind.cms);
    TimestampCheckResult result;
    // Comes before the statement is read, so that the early return for an unsupported imprint hash
    // still tells who the authority is and whether its signature and chain hold.
    check_authority(cms, kind, anchors, time, result);

    TstInfo info;
    try {
        info = parse_tst_info(cms.content().value_or(ByteView()));
    } catch (const UnsupportedImprintHash& error) {
        result.findings.push_back(kind.error + error.what());
        result.unsupported_algorithm = error.what();
        // The stated time, was_valid_then and imprint_verified are left unset here, so holds() is
        // false whatever the signature was worth.
        return result;
    } catch (const DerError& error) {
        throw timestamp_failure(kind.error + "failed to extract TSTInfo: " + error.what());
    }
    if (!info.gen_time) throw timestamp_failure(kind.error + "failed to parse genTime");
    result.gen_time = info.gen_time;
    check_validity_period(kind, result);

    // The token itself names the hash algorithm, so the digest cannot be computed before the
    // statement has been read. That is why the callers hand over a function and not a finished
    // digest.
    const Bytes expected = digest(info.hash_algorithm);
    result.imprint_verified = expected == info.hashed_message;
    if (!result.imprint_verified) {
        result.findings.push_back(
            kind.imprint_mismatch + ": expected " + orvan::hex_lower(expected) +
            kind.expected_hint + ", got " + orvan::hex_lower(info.hashed_message) +
            " (algorithm: " + std::string(debug_text(info.hash_algorithm)) + ")");
    }
    return result;
}

}  // namespace

TimestampCheckResult verify_timestamp_token(ByteView token, ByteView imprint_data,
                                            const std::vector<Certificate>& anchors, UtcTime time) {
    const auto digest = [&](DigestAlgorithm algorithm) {
        return compute_digest(algorithm, imprint_data);
    };
    return check(token, token_wording, digest, anchors, time);
}

// Collects without judging: neither the signature nor the chain is checked here. A token that
// fails with a VerifyError gives the same empty list as one without its authority's certificate.
std::vector<Certificate> certificates_of_token(ByteView token) {
    try {
        const ReceivedCms cms(token, token_wording.cms);
        const std::optional<Certificate> authority = cms.find_signer_certificate();
        if (!authority) return {};
        std::vector<Certificate> certificates{*authority};
        // Leaves the authority out of the copy, as it already stands in front: a token that brings
        // an issuer, the authority and a root gives the authority, the issuer, the root.
        std::ranges::remove_copy(cms.certificates(), std::back_inserter(certificates), *authority);
        return certificates;
    } catch (const VerifyError&) {
        return {};
    }
}

TimestampCheckResult verify_document_timestamp(ByteView contents,
                                               const std::optional<SignedSpans>& spans,
                                               const std::vector<Certificate>& anchors,
                                               UtcTime time) {
    const auto digest = [&](DigestAlgorithm algorithm) {
        // Without spans the expected digest is empty, so a SHA-256 imprint of 32 bytes cannot
        // match it, and the stamp is reported as a mismatch.
        return spans ? spans->digest(algorithm) : Bytes();
    };
    return check(contents, document_wording, digest, anchors, time);
}

}  // namespace morvel

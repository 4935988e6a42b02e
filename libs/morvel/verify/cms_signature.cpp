/*
 * Checks a signature's CMS in two links: the digest of the covered bytes must equal the
 * messageDigest attribute, and the signer's key must have signed the attributes.
 * verify_cms_signature() takes the CMS apart and hands one CmsCheckResult through the separate
 * checks, where a failure adds a finding and lets the others run. The signer's certificate has to
 * be looked up before the binding and the signature are checked, because both read it from the
 * result.
 */
#include "cms_signature.h"

#include <algorithm>

#include "../core/errors.h"
#include "../core/oids.h"
#include "received_cms.h"

namespace morvel {

namespace {

constexpr std::string_view sha1_oid = "1.3.14.3.2.26";

// A SHA-1 digest proves nothing for the signature, but one that differs proves a change.
std::optional<Bytes> digest_spans(const SignedSpans& spans, const std::string& oid) {
    if (const auto algorithm = digest_algorithm_from_oid(oid)) return spans.digest(*algorithm);
    if (oid == sha1_oid) return compute_sha1({spans.first, spans.second});
    return std::nullopt;
}

// Keeps only the first unsupported algorithm, so an old signature that uses SHA-1 twice, for the
// digest it holds and for its messageDigest, yields one finding.
void note_old_digest(std::string_view oid, CmsCheckResult& result) {
    if (result.unsupported_algorithm) return;
    result.unsupported_algorithm = "unsupported hash algorithm OID: " + std::string(oid);
    result.findings.push_back(*result.unsupported_algorithm);
}

// May run twice for one signature, and then both runs must match. A difference is final: a later
// match cannot set message_digest_matches again, and the finding is not repeated. A match in the
// first run is withdrawn when the second one differs.
void compare_digests(ByteView stated, ByteView found, CmsCheckResult& result) {
    result.message_digest_matches =
        !result.message_digest_differs && std::ranges::equal(stated, found);
    if (result.message_digest_matches || result.message_digest_differs) return;
    result.message_digest_differs = true;
    result.findings.push_back("messageDigest does not match data hash");
}

void check_message_digest(const ReceivedSigner& signer, const std::optional<SignedSpans>& spans,
                          CmsCheckResult& result) {
    const auto attribute = signer.signed_attributes.find(message_digest_oid);
    if (!attribute || attribute->front() != 0x04) {
        result.findings.push_back("messageDigest attribute not found in signed attributes");
        return;
    }
    const std::string oid = signer.digest_oid();
    if (!digest_algorithm_from_oid(oid)) note_old_digest(oid, result);
    // Without spans the stated digest is compared with an empty one, so 32 stated bytes count as a
    // difference. With an unknown algorithm there is no digest, and neither flag is set.
    const std::optional<Bytes> digest = spans ? digest_spans(*spans, oid) : Bytes();
    if (digest) compare_digests(read_der_tlv(*attribute).value, *digest, result);
}

struct AlgorithmIdentifier {
    std::string oid;
    ByteView parameters;  // an explicit NULL says the same as nothing

    // Takes what is inside the SEQUENCE, without tag and length: in the algorithm protection
    // attribute the signature algorithm has the tag [1] instead, and this way both can be read
    // alike.
    explicit AlgorithmIdentifier(ByteView content) {
        const DerTlv type = read_der_tlv(content);
        oid = read_oid(type.value);
        parameters = type.rest;
        if (parameters.size() == 2 && parameters[0] == 0x05) parameters = {};
    }
    bool operator==(const AlgorithmIdentifier& other) const {
        return oid == other.oid && std::ranges::equal(parameters, other.parameters);
    }
};

// RFC 6211: the algorithms are signed as well, so that none can be exchanged for a weaker one.
void check_algorithm_protection(const ReceivedSigner& signer, CmsCheckResult& result) {
    const auto attribute = signer.signed_attributes.find(algorithm_protection_oid);
    if (!attribute) return;
    const auto compare = [&](const char* name, ByteView in_attribute, ByteView in_signer) {
        const AlgorithmIdentifier promised(in_attribute);
        const AlgorithmIdentifier used(read_der_tlv(in_signer).value);
        if (promised == used) return;
        result.algorithm_protection_ok = false;
        result.findings.push_back(std::string("CMS-AP ") + name +
                                  " algorithm mismatch: attribute has " + promised.oid +
                                  ", SignerInfo has " + used.oid);
    };
    try {
        const DerTlv digest = read_der_tlv(read_der_tlv(*attribute).value);
        if (digest.rest.empty()) return;
        const DerTlv signature = read_der_tlv(digest.rest);
        // Only a [1] after the digest algorithm is a signature algorithm; with anything else
        // there, neither of the two is compared.
        if (signature.tag != 0xA1) return;
        compare("digest", digest.value, signer.digest_algorithm);
        compare("signature", signature.value, signer.signature_algorithm);
    } catch (const DerError&) {
        // An attribute that cannot be read counts as absent.
    }
}

// The fields of the first ESSCertID or ESSCertIDv2, empty when the attribute has another form.
ByteView first_certificate_id(ByteView attribute) {
    try {
        const DerTlv ids = read_der_tlv(read_der_tlv(attribute).value);
        const DerTlv id = read_der_tlv(ids.value);
        return id.tag == 0x30 ? id.value : ByteView();
    } catch (const DerError&) {
        return {};
    }
}

struct CertificateHash {
    std::string algorithm;
    ByteView value;
};

// The algorithm passed in is the default, which holds when the identifier starts with the hash
// itself. When a SEQUENCE comes first, it names the algorithm, and the hash is the field after it.
std::optional<CertificateHash> read_certificate_hash(ByteView id, std::string algorithm) {
    try {
        DerTlv field = read_der_tlv(id);
        if (field.tag == 0x30) {
            algorithm = AlgorithmIdentifier(field.value).oid;
            field = read_der_tlv(field.rest);
        }
        if (field.tag == 0x04) return CertificateHash{std::move(algorithm), field.value};
    } catch (const DerError&) {
        // Reported as malformed.
    }
    return std::nullopt;
}

// Hashes the embedded certificate and compares the result with the hash in the signed attribute. A
// missing attribute or an unsupported hash algorithm leaves the answer open; a malformed
// attribute, a missing certificate or a different hash means No.
Answer check_binding(const ReceivedSigner& signer, std::string_view oid, const std::string& name,
                     CmsCheckResult& result) {
    const auto attribute = signer.signed_attributes.find(oid);
    if (!attribute) return Answer::NotDetermined;
    const auto finding = [&](const std::string& text, Answer answer = Answer::No) {
        result.findings.push_back(name + " " + text);
        return answer;
    };
    const bool is_v2 = oid == signing_certificate_v2_oid;
    // ESSCertIDv2 may leave out its algorithm when that is SHA-256; the first version has no such
    // field and means SHA-1.
    const auto hash =
        read_certificate_hash(first_certificate_id(*attribute),
                              std::string(is_v2 ? morvel::oid(DigestAlgorithm::Sha256) : sha1_oid));
    if (!hash) return finding("attribute present but malformed");
    if (!result.signer_certificate) {
        return finding("present but signer certificate not found for verification");
    }
    const Bytes& certificate = result.signer_certificate->der();
    const auto algorithm = digest_algorithm_from_oid(hash->algorithm);
    if (!algorithm && hash->algorithm != sha1_oid) {
        return finding("uses unsupported hash algorithm: " + hash->algorithm,
                       Answer::NotDetermined);
    }
    const Bytes expected =
        algorithm ? compute_digest(*algorithm, certificate) : compute_sha1(certificate);
    if (std::ranges::equal(expected, hash->value)) return Answer::Yes;
    return finding(
        "cert hash does NOT match signer certificate — possible certificate substitution");
}

std::optional<UtcTime> read_time(const std::optional<ByteView>& element) {
    if (!element) return std::nullopt;
    try {
        return parse_time(read_der_tlv(*element));
    } catch (const DerError&) {
        return std::nullopt;
    }
}

// On either error signature_verified stays false. An unsupported algorithm is also recorded, in
// place of one noted earlier, so that the caller can tell an open question from a bad signature.
void check_signature(const ReceivedCms& cms, CmsCheckResult& result) {
    if (!result.signer_certificate) {
        result.findings.push_back("cannot verify signature: signer certificate not found");
        return;
    }
    const auto failed = [&](const MorvelError& error) {
        result.findings.push_back(std::string("signature verification failed: ") + error.what());
    };
    try {
        cms.verify_signer_info_signature(*result.signer_certificate);
        result.signature_verified = true;
    } catch (const TrustError& error) {
        failed(error);
        if (error.kind() == TrustError::Kind::UnsupportedAlgorithm) {
            result.unsupported_algorithm = error.what();
        }
    } catch (const VerifyError& error) {
        failed(error);
    }
}

}  // namespace

CmsCheckResult verify_cms_signature(ByteView contents, std::optional<SignedSpans> spans,
                                    bool holds_digest) {
    const ReceivedCms cms(contents, {});
    const ReceivedSigner& signer = cms.signer();

    CmsCheckResult result;
    result.certificates = cms.certificates();
    // Copied, as is the time-stamp token below, because these views point into cms, which ends
    // with this function.
    result.signature_value.assign(signer.signature.begin(), signer.signature.end());
    result.signature_algorithm = signer.signature_oid();
    result.has_signed_attributes = signer.signed_attributes.present();
    if (cms.signer_count() > 1) {
        result.findings.push_back("multiple signer infos found (" +
                                  std::to_string(cms.signer_count()) + "); using first");
    }
    result.signer_certificate = cms.find_signer_certificate();
    if (!result.signer_certificate) {
        result.findings.push_back("signer certificate not found in embedded certificates");
    }
    // The held digest is compared with the covered bytes first; then it takes the place of the
    // spans, so that messageDigest is checked against it. Missing content counts as an empty
    // digest, which differs from the 20 bytes of SHA-1.
    if (holds_digest && spans) {
        const ByteView digest = cms.content().value_or(ByteView());
        note_old_digest(sha1_oid, result);
        compare_digests(digest, compute_sha1({spans->first, spans->second}), result);
        spans = SignedSpans{digest, {}};
    }
    check_message_digest(signer, spans, result);
    check_algorithm_protection(signer, result);
    result.signing_time_attribute = read_time(signer.signed_attributes.find(signing_time_oid));

    const Answer v1 = check_binding(signer, signing_certificate_oid, "signingCertificate", result);
    const Answer v2 =
        check_binding(signer, signing_certificate_v2_oid, "signingCertificateV2", result);
    // An undetermined answer gives way to the other one. When both are known the smaller
    // enumerator wins: Yes (1) and No (0) give No, so one wrong hash is enough.
    result.certificate_binding = v1 == Answer::NotDetermined   ? v2
                                 : v2 == Answer::NotDetermined ? v1
                                                               : std::min(v1, v2);

    if (const auto token = signer.unsigned_attributes.find(timestamp_token_oid)) {
        result.timestamp_token = Bytes(token->begin(), token->end());
    }
    check_signature(cms, result);
    return result;
}

}  // namespace morvel

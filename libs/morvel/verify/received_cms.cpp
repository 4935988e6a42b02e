/*
 * Takes a CMS SignedData apart, finds the signer's certificate in it and verifies the signature
 * over the signed attributes. The constructor does all the splitting and turns parsing errors into
 * VerifyError; what it keeps are mostly views into its own buffer. Attributes are searched only
 * when asked for. A caller passes the result of find_signer_certificate() on to
 * verify_signer_info_signature().
 */
#include "received_cms.h"

#include <algorithm>

#include "../core/ber.h"
#include "../core/errors.h"
#include "../core/oids.h"
#include "../core/raw_signature.h"

namespace morvel {

namespace {

constexpr std::string_view subject_key_identifier_oid = "2.5.29.14";

DerTlv take(ByteView& rest) {
    const DerTlv element = read_der_tlv(rest);
    rest = element.rest;
    return element;
}

DerTlv take_expected(ByteView& rest, std::uint8_t tag, const char* what) {
    const DerTlv element = take(rest);
    if (element.tag != tag) throw DerError(std::string("expected ") + what);
    return element;
}

std::string algorithm_oid(ByteView identifier) {
    ByteView fields = read_der_tlv(identifier).value;
    return read_oid(take_expected(fields, 0x06, "an algorithm").value);
}

// Takes the content of a SignerInfo, whose fields have a fixed order. Only the two sets of
// attributes may be missing, which shows in the next tag not being [0] or [1].
ReceivedSigner read_signer(ByteView fields) {
    ReceivedSigner signer;
    take_expected(fields, 0x02, "the signer's version");
    signer.identifier = take(fields).whole;
    signer.digest_algorithm = take_expected(fields, 0x30, "a digest algorithm").whole;
    if (!fields.empty() && fields[0] == 0xA0) {
        signer.signed_attributes = Attributes(take(fields).whole);
    }
    signer.signature_algorithm = take_expected(fields, 0x30, "a signature algorithm").whole;
    signer.signature = take_expected(fields, 0x04, "a signature value").value;
    if (!fields.empty() && fields[0] == 0xA1) {
        signer.unsigned_attributes = Attributes(take(fields).whole);
    }
    // The results are dropped: a broken identifier fails here, while the CMS is taken apart, and
    // not later in digest_oid() or signature_oid().
    algorithm_oid(signer.digest_algorithm);  // both are read again where they are compared
    algorithm_oid(signer.signature_algorithm);
    return signer;
}

}  // namespace

// Reads the list afresh on each call and gives a view into the buffer behind the attributes, valid
// only as long as that lives. An attribute without values is passed over, and a broken one ends
// the search even if the wanted one follows.
std::optional<ByteView> Attributes::find(std::string_view oid) const {
    if (!present()) return std::nullopt;
    try {
        ByteView list = read_der_tlv(element_).value;
        while (!list.empty()) {
            ByteView attribute = take_expected(list, 0x30, "an attribute").value;
            const bool wanted =
                read_oid(take_expected(attribute, 0x06, "an attribute type").value) == oid;
            const ByteView values = take_expected(attribute, 0x31, "attribute values").value;
            if (wanted && !values.empty()) return read_der_tlv(values).whole;
        }
    } catch (const DerError&) {
        // What follows a broken attribute cannot be found.
    }
    return std::nullopt;
}

std::string ReceivedSigner::digest_oid() const {
    return algorithm_oid(digest_algorithm);
}

std::string ReceivedSigner::signature_oid() const {
    return algorithm_oid(signature_algorithm);
}

ReceivedCms::ReceivedCms(ByteView contents, const Wording& wording) {
    const auto fail = [](const std::string& text) {
        throw VerifyError(VerifyError::Kind::CmsVerification, text);
    };
    const std::string prefix = wording.prefix;
    std::string type;
    ByteView signed_data;
    try {
        // With BER turned into DER first, the rest has one form to read. The buffer must be filled
        // before views are taken and stay unchanged after that; in a copied object they would
        // still point into the first one's buffer.
        der_ = der_from_ber(contents);
        ByteView input = der_;
        ByteView content_info = take_expected(input, 0x30, "a SEQUENCE").value;
        type = read_oid(take_expected(content_info, 0x06, "a content type").value);
        signed_data = take_expected(content_info, 0xA0, "[0] content").value;
    } catch (const DerError& error) {
        fail(wording.content_info + std::string(error.what()));
    }
    if (type != signed_data_oid) {
        fail(prefix + "unexpected content type: " + type + " (expected signedData)");
    }
    try {
        read_signed_data(take_expected(signed_data, 0x30, "a SEQUENCE").value);
    } catch (const DerError& error) {
        fail(prefix + "failed to parse SignedData: " + error.what());
    }
    // Without a signer, signer_ would hold nothing but empty views, which the other methods cannot
    // read.
    if (signer_count_ == 0) fail(wording.no_signer);
}

void ReceivedCms::read_signed_data(ByteView fields) {
    take_expected(fields, 0x02, "a version");
    take_expected(fields, 0x31, "digest algorithms");
    ByteView encapsulated = take_expected(fields, 0x30, "the content").value;
    content_type_ = read_oid(take_expected(encapsulated, 0x06, "a content type").value);
    // The [0] wraps an OCTET STRING, and content_ is what that string holds. Without the [0] it
    // stays none, which differs from empty.
    if (!encapsulated.empty()) {
        content_ = read_der_tlv(take_expected(encapsulated, 0xA0, "[0] content").value).value;
    }
    // Certificates [0] and revocation lists [1] are optional; elements with other tags are skipped
    // until the SET of signer infos (0x31).
    while (!fields.empty() && fields[0] != 0x31) {
        const DerTlv element = take(fields);
        if (element.tag == 0xA0) read_certificates(element.value);
        if (element.tag == 0xA1) revocation_lists_ = element.value;
    }
    for (ByteView signers = take_expected(fields, 0x31, "signer infos").value; !signers.empty();) {
        const ByteView signer = take_expected(signers, 0x30, "a signer info").value;
        // Later signers are counted but not read, so damage inside them does not matter.
        if (signer_count_++ == 0) signer_ = read_signer(signer);
    }
}

void ReceivedCms::read_certificates(ByteView list) {
    while (!list.empty()) {
        const DerTlv element = take(list);
        if (element.tag != 0x30) continue;  // attribute certificates and the like
        try {
            certificates_.push_back(Certificate::parse(element.whole));
        } catch (const DerError&) {
            // One that cannot be read cannot be the signer's either; the others may do.
        }
    }
}

std::optional<Certificate> ReceivedCms::find_signer_certificate() const {
    const DerTlv identifier = read_der_tlv(signer_.identifier);
    const auto names = [&](const Certificate& certificate) {
        if (identifier.tag == 0x30) {
            const DerTlv issuer = read_der_tlv(identifier.value);
            // Compared byte for byte: the same name in another encoding does not match.
            return std::ranges::equal(issuer.whole, certificate.issuer()) &&
                   std::ranges::equal(read_der_tlv(issuer.rest).value, certificate.serial());
        }
        // The extension holds an OCTET STRING, while in the identifier the [0] stands in place of
        // that tag; both are reduced to the bare key identifier.
        const auto extension = certificate.extension(subject_key_identifier_oid);
        return extension && std::ranges::equal(read_der_tlv(*extension).value, identifier.value);
    };
    for (const Certificate& certificate : certificates_) {
        try {
            if (names(certificate)) return certificate;
        } catch (const DerError&) {
            // An identifier that cannot be read names nobody.
        }
    }
    return std::nullopt;
}

// Covers the attributes alone. The file's bytes are tied to them only by messageDigest, which the
// caller has to compare.
void ReceivedCms::verify_signer_info_signature(const Certificate& certificate) const {
    const Attributes& attributes = signer_.signed_attributes;
    if (!attributes.present()) {
        throw VerifyError(VerifyError::Kind::CmsVerification,
                          "signed attributes not present; direct CMS signatures are not supported "
                          "for detached PDF verification");
    }
    // The signature is over the attributes as a SET OF, not with the tag that they have here.
    Bytes message(attributes.element().begin(), attributes.element().end());
    // Only the tag byte changes, from A0 to 31; length and content stay as received. It is changed
    // in a copy because other views still read the buffer.
    message[0] = 0x31;
    verify_signature_by_oid(message, signer_.signature, certificate, signer_.signature_algorithm,
                            digest_algorithm_from_oid(signer_.digest_oid()));
}

}  // namespace morvel

/*
 * Writes a JSON array with an object for each signature found in the PDF, holding what its
 * dictionary says and what its embedded certificate says of the signer. The certificate is looked
 * up separately for each signature, and a failure there leaves just the certificate's values
 * empty. A PDF that cannot be parsed still yields a closed array.
 */
#include "signature_summaries.h"

#include "cert/certificate_info.h"
#include "morvel/core/errors.h"
#include "morvel/inspect/signature_inventory.h"
#include "morvel/verify/received_cms.h"

namespace orvan::sign {

namespace {

// None when the signature does not bring it, or cannot be read.
std::optional<cert::CertificateInfo> signer_of(const pdfobj::Document& document,
                                               const morvel::InspectedSignature& signature) {
    if (!signature.object_number) return std::nullopt;
    try {
        // Reading the contents and parsing them can both fail on a damaged signature. Either
        // failure ends in the same empty result as contents without a signer certificate.
        const Bytes contents = morvel::read_signature_contents(document, *signature.object_number);
        const auto signer = morvel::ReceivedCms(contents, {}).find_signer_certificate();
        if (signer) return cert::describe_certificate(*signer);
    } catch (const morvel::MorvelError&) {
    } catch (const morvel::DerError&) {
    }
    return std::nullopt;
}

}  // namespace

void write_signature_summaries(JsonWriter& json, const SignedFile& file) {
    json.begin_array();
    try {
        const pdfobj::Document document =
            pdfobj::Document::open(file.bytes, {.password = file.password});
        int place = 0;
        for (const auto& signature : morvel::inspect_signatures(document).signatures) {
            // Counted for named signatures too: if the first is named and the second is not, the
            // second becomes "Signature 2". The number is thus the place in the inventory.
            const std::string title = "Signature " + std::to_string(++place);
            const auto signer = signer_of(document, signature);
            json.begin_object();
            json.key("fieldName").value(signature.field_name.value_or(title));
            json.key("signerName").value(signature.signer_name);
            // The keys are written whether or not a certificate was found, so that all the objects
            // have the same shape.
            json.key("signerCommonName").value(signer ? signer->subject_common_name : std::nullopt);
            json.key("signerSubject").value(signer ? std::optional(signer->subject) : std::nullopt);
            json.key("signerIssuer").value(signer ? std::optional(signer->issuer) : std::nullopt);
            json.key("signingTime").value(signature.signing_time);
            json.key("reason").value(signature.reason);
            json.key("location").value(signature.location);
            json.key("contactInfo").value(signature.contact_info);
            json.key("subFilter").value(signature.subfilter);
            json.end_object();
        }
    } catch (const pdfobj::PdfError&) {
        // Nobody can tell who has signed it.
    }
    // Also reached after a parsing error, which keeps the begin and end of the array paired.
    json.end_array();
}

}  // namespace orvan::sign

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
        const Bytes contents = morvel::read_signature_contents(document, *signature.object_number);
        const auto signer = morvel::ReceivedCms(contents, {}).find_signer_certificate();
        if (signer) return cert::describe_certificate(*signer);
    } catch (const morvel::MorvelError&) {
    } catch (const morvel::DerError&) {
    }
    return std::nullopt;
}

}  // namespace

std::vector<SignatureSummary> load_signature_summaries(const SignedFile& file) {
    std::vector<SignatureSummary> summaries;
    try {
        const pdfobj::Document document =
            pdfobj::Document::open(file.bytes, {.password = file.password});
        for (const auto& signature : morvel::inspect_signatures(document).signatures) {
            const std::string place = std::to_string(summaries.size() + 1);
            SignatureSummary summary;
            summary.field_name = signature.field_name.value_or("Signature " + place);
            summary.signer_name = signature.signer_name;
            summary.signing_time = signature.signing_time;
            summary.reason = signature.reason;
            summary.location = signature.location;
            summary.contact_info = signature.contact_info;
            summary.sub_filter = signature.subfilter;
            if (const auto signer = signer_of(document, signature)) {
                summary.signer_common_name = signer->subject_common_name;
                summary.signer_subject = signer->subject;
                summary.signer_issuer = signer->issuer;
            }
            summaries.push_back(std::move(summary));
        }
    } catch (const pdfobj::PdfError&) {
        return {};
    }
    return summaries;
}

void write_signature_summaries(JsonWriter& json, const std::vector<SignatureSummary>& signatures) {
    json.begin_array();
    for (const SignatureSummary& signature : signatures) {
        json.begin_object();
        json.key("fieldName").value(signature.field_name);
        json.key("signerName").value(signature.signer_name);
        json.key("signerCommonName").value(signature.signer_common_name);
        json.key("signerSubject").value(signature.signer_subject);
        json.key("signerIssuer").value(signature.signer_issuer);
        json.key("signingTime").value(signature.signing_time);
        json.key("reason").value(signature.reason);
        json.key("location").value(signature.location);
        json.key("contactInfo").value(signature.contact_info);
        json.key("subFilter").value(signature.sub_filter);
        json.end_object();
    }
    json.end_array();
}

}  // namespace orvan::sign

/*
 * Lists a PDF's signatures as JSON arrays, once by what they claim and once by where they are
 * drawn. Both writers open the document afresh from the file's bytes and password and walk the
 * same inventory of signatures, so they share no state. The first looks for a certificate inside
 * the signature and ends its array quietly when the PDF cannot be parsed. The second turns page
 * coordinates into shares of the visible page, trims them to its edges and throws when parsing
 * fails.
 */
#include "signature_lists.h"

#include <algorithm>

#include "base/app_error.h"
#include "cert/certificate_info.h"
#include "morvel/core/errors.h"
#include "morvel/inspect/signature_inventory.h"
#include "morvel/verify/received_cms.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/structure/page_frame.h"
#include "portal_signing/signing_choices.h"

namespace orvan::sign {

namespace {

// None when the signature does not bring it, or cannot be read.
std::optional<cert::CertificateInfo> signer_of(const pdfobj::Document& document,
                                               const morvel::InspectedSignature& signature) {
    if (!signature.object_number) return std::nullopt;
    try {
        // Two kinds of error are swallowed here, so that one damaged signature costs its own
        // certificate details and not the whole list. The empty result below also covers contents
        // that were read but held no signer certificate.
        const Bytes contents = morvel::read_signature_contents(document, *signature.object_number);
        const auto signer = morvel::ReceivedCms(contents, {}).find_signer_certificate();
        if (signer) return cert::describe_certificate(*signer);
    } catch (const morvel::MorvelError&) {
    } catch (const morvel::DerError&) {
    }
    return std::nullopt;
}

NormRect cut_off_at_edges(const NormRect& rect) {
    // Clamping leaves a negative zero as it is, since it compares equal to zero. Adding a positive
    // zero turns it into a plain 0.
    const auto inside = [](float value) { return std::clamp(value, 0.0F, 1.0F) + 0.0F; };  // no -0
    const float x = inside(rect.x), y = inside(rect.y);
    // The far edges are trimmed first and the near ones subtracted, so that trimming one side also
    // shortens the rectangle. With x = -0.1 and width = 0.3 the result is x = 0 and width = 0.2. A
    // rectangle wholly outside gets a width or height of 0.
    return {x, y, inside(rect.x + rect.width) - x, inside(rect.y + rect.height) - y};
}

}  // namespace

void write_signature_summaries(JsonWriter& json, const SignedFile& file) {
    json.begin_array();
    try {
        const pdfobj::Document document =
            pdfobj::Document::open(file.bytes, {.password = file.password});
        int place = 0;
        for (const auto& signature : morvel::inspect_signatures(document).signatures) {
            // The counter also moves on for signatures that have a name, so an unnamed one in
            // second place is called "Signature 2" whatever the first is called.
            const std::string title = "Signature " + std::to_string(++place);
            const auto signer = signer_of(document, signature);
            json.object({{"fieldName", signature.field_name.value_or(title)},
                         {"signerName", signature.signer_name},
                         {"signerCommonName", signer ? signer->subject_common_name : std::nullopt},
                         {"signerSubject", signer ? std::optional(signer->subject) : std::nullopt},
                         {"signerIssuer", signer ? std::optional(signer->issuer) : std::nullopt},
                         {"signingTime", signature.signing_time},
                         {"reason", signature.reason},
                         {"location", signature.location},
                         {"contactInfo", signature.contact_info},
                         {"subFilter", signature.subfilter}});
        }
    } catch (const pdfobj::PdfError&) {
        // Nobody can tell who has signed it.
    }
    json.end_array();
}

void write_signature_widgets(JsonWriter& json, const SignedFile& file) {
    json.begin_array();
    try {
        const pdfobj::Document document =
            pdfobj::Document::open(file.bytes, {.password = file.password});
        const std::vector<QPDFObjectHandle> pages = pdfobj::read_pages(document);
        // Kept in a variable because isLater below compares addresses within this very list.
        const auto signatures = morvel::inspect_signatures(document).signatures;
        for (const auto& signature : signatures) {
            if (!signature.field_name || !signature.rect || !signature.page_index) continue;
            const std::size_t page = *signature.page_index;
            if (page >= pages.size()) continue;
            const auto [x1, y1, x2, y2] = *signature.rect;
            const NormRect rect = pdfobj::pdf_rect_to_norm(
                pdfobj::displayed_visible_frame(pages[page]), {x1, y1, x2, y2});
            // The first signature of the inventory counts as the first even when it was skipped
            // above. If it is invisible, the next one is still written with isLater true.
            json.object(
                {{"fieldName", *signature.field_name},
                 {"page", page},
                 {"rect", SignatureRect{page, cut_off_at_edges(rect)}, write_signature_rect},
                 {"visible", true},
                 {"isLater", &signature != &signatures.front()}});
        }
    } catch (const pdfobj::PdfError& error) {
        // The array is still open when this leaves, so what was written until then is not complete
        // JSON.
        throw AppError(std::string("Could not inspect signatures: failed to parse PDF: ") +
                       error.what());
    }
    json.end_array();
}

}  // namespace orvan::sign

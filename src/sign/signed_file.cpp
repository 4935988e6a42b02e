/*
 * Reads a PDF's signatures and checks them in two steps. The first opens the document once and
 * gathers the signature fields, the inventory and the security store. The second verifies the
 * fields against the file's bytes and joins each result to its inventory entry by field name.
 * Revocation answers are collected from the gathered data in between, before it is handed over to
 * the check.
 */
#include "signed_file.h"

#include <algorithm>

#include "morvel/core/errors.h"
#include "morvel/verify/carried_revocation.h"
#include "morvel/verify/verify_document.h"

namespace orvan::sign {

ReadSignatures read_signatures(const SignedFile& file) {
    try {
        const pdfobj::Document document =
            pdfobj::Document::open(file.bytes, {.password = file.password});
        morvel::SignatureInventory inventory = morvel::inspect_signatures(document);
        return {morvel::read_signature_fields(document), std::move(inventory.signatures),
                std::move(inventory.dss)};
    } catch (const pdfobj::PdfError& error) {
        // Turned into a VerifyError so that a broken PDF reaches callers in the same way as a
        // failed verification.
        throw morvel::VerifyError(morvel::VerifyError::Kind::CmsVerification,
                                  std::string("failed to parse PDF: ") + error.what());
    }
}

morvel::DssData carried_revocation(const ReadSignatures& read) {
    morvel::DssData answers;
    if (read.security_store) {
        // These assignments replace what the lists hold, so they come before the loop that adds
        // what the signatures carry themselves.
        answers.ocsp_responses = read.security_store->ocsps;
        answers.crls = read.security_store->crls;
    }
    for (const morvel::SignatureFieldRecord& field : read.fields.records) {
        // A record may hold something other than an extracted signature; it has no contents to
        // search and is passed over.
        const auto* signature = std::get_if<morvel::ExtractedSignature>(&field.value);
        if (signature != nullptr) collect_carried_revocation(signature->contents, answers);
    }
    return answers;
}

std::vector<CheckedSignature> check_signatures(const SignedFile& file, ReadSignatures read) {
    // The options keep a pointer to this store, so it has to live until the verification is done.
    const morvel::TrustStore nobody;
    morvel::VerifyOptions options;
    options.timestamp_store = &nobody;  // so that time-stamps are read at all
    options.comparer = file.comparer;
    options.is_to_be_signed = file.is_to_be_signed;
    morvel::VerificationReport report =
        morvel::verify_pdf_signatures(options, file.bytes, std::move(read.fields), file.password);
    std::vector<CheckedSignature> signatures;
    for (morvel::SignatureVerification& verification : report.signatures) {
        // Looked up before the verification is moved from, because its field name is needed here.
        // The first entry of that name is taken.
        const auto same = std::ranges::find(read.inventory, verification.field_name,
                                            &morvel::InspectedSignature::field_name);
        CheckedSignature signature{std::move(verification), {}};
        // Copied, not moved, so a second result with the same name would find the entry whole.
        // Without a match the inspected part stays at its defaults.
        if (same != read.inventory.end()) signature.inspected = *same;
        signatures.push_back(std::move(signature));
    }
    return signatures;
}

}  // namespace orvan::sign

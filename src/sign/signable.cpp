/*
 * Decides whether a PDF can take a signature, and judges the signatures of a file that has some. A
 * document to be signed is first tested for encryption and opened; without signatures it passes
 * with an empty list. Otherwise the signatures are read, the limits of earlier signers are applied
 * to the new field name, and the signatures are verified. A file that was just signed can go
 * through the same check, without those limits and with other words for a failure. The flag
 * is_to_be_signed tells the two uses apart.
 */
#include "signable.h"

#include <algorithm>

#include "base/app_error.h"
#include "morvel/core/errors.h"

namespace orvan::sign {

namespace {

using morvel::Answer;
using morvel::SignatureFieldRecord;
using morvel::SignatureVerification;

// A book of a thousand scans can be signed too, though nobody waits until all are compared.
bool is_sound(const SignatureVerification& signature) {
    // Both answers have to be definite: one that is neither Yes nor No does not count as
    // unchanged.
    const bool is_unchanged = signature.covers_latest_revision == Answer::Yes &&
                              signature.suspicious_later_changes == Answer::No;
    // A lack of time excuses only the comparison of revisions. Byte range, digest and CMS check
    // have to hold all the same.
    return signature.byte_range_intact && signature.message_digest_matches &&
           signature.cms_check.kind == morvel::CmsOutcome::Kind::Valid &&
           (is_unchanged || signature.lacks_time);
}

// What an earlier signer allowed for the time after.
void require_permission(const std::vector<SignatureFieldRecord>& fields,
                        const std::string& new_field) {
    for (const SignatureFieldRecord& field : fields) {
        const auto* signature = std::get_if<morvel::ExtractedSignature>(&field.value);
        // Fields without a readable signature set no limits here; the caller refuses malformed
        // ones afterwards.
        if (signature == nullptr) continue;
        if (signature->limits.no_changes) {
            throw AppError(
                "This document is certified against all changes, so it takes no further "
                "signature.");
        }
        // The lock is tested against the name of the new field, so one document may accept one
        // field and refuse another.
        if (signature->limits.locks_field(new_field)) {
            throw AppError(
                "The last signer closed this document, so it takes no further "
                "signature.");
        }
    }
}

// What the window says about a signature that keeps others from signing, and what helps.
AppError refusal_for(const SignatureVerification& signature, const std::string& new_field,
                     bool is_signed_now) {
    using Obstacle = morvel::CmsOutcome::Obstacle;
    // The first test that fits chooses the words, and the particular causes stand before the
    // general ones. Moving a general test up would hide the more useful advice below it.
    if (signature.cms_check.obstacle == Obstacle::SecondReading) return shown_otherwise();
    if (signature.cms_check.obstacle == Obstacle::UnsignedPart) {
        return AppError(
            "A part of this document lies where no signature covers it, so that anybody could "
            "change it after you signed. Print it into a new PDF, and sign that one.");
    }
    const auto& hidden = signature.hidden_content;
    // Only an entry for the new field is helped by another place on the page; content hidden by
    // other fields falls through to the general answers.
    if (std::ranges::find(hidden, new_field, &morvel::HiddenContent::field_name) != hidden.end()) {
        return AppError(
            "There the signature would lie on what others have signed or too close to it. Choose "
            "an empty place.");
    }
    if (signature.field_name == new_field)
        return AppError("The new signature failed cryptographic or revision validation.");
    // From here on an older signature has failed. The file already holds the new one, so the
    // advice is about the result and not about getting another source.
    if (is_signed_now) {
        return AppError(
            "The historical signature failed cryptographic or revision validation. Other programs "
            "could take yours for a change of what was signed before. Print the document into a "
            "new PDF, and sign that one.");
    }
    // These are signs of real damage. What remains after this test is merely undecided and gets
    // the last text.
    if (signature.status == morvel::SignatureStatus::Invalid ||
        signature.suspicious_later_changes == Answer::Yes) {
        return AppError(
            "The historical signature failed cryptographic or revision validation. The document "
            "was changed or damaged after it was signed. Ask whoever signed it for the file as it "
            "was signed.");
    }
    return AppError(
        "The historical signature failed cryptographic or revision validation. Whether the "
        "document was changed after it was signed cannot be told. Print it into a new PDF, and "
        "sign that one.");
}

bool is_malformed(const SignatureFieldRecord& field) {
    return std::holds_alternative<morvel::InvalidSignatureReason>(field.value);
}

}  // namespace

std::vector<CheckedSignature> require_sound_signatures(const SignedFile& file,
                                                       const std::string& new_field) {
    ReadSignatures read;
    try {
        read = read_signatures(file);
    } catch (const morvel::MorvelError& error) {
        throw AppError("Signed output cannot be inspected: " + std::string(error.what()));
    }
    // A file that already has the new signature is not held to these limits, since a lock set by
    // that very signature could otherwise count against its own name.
    if (file.is_to_be_signed) require_permission(read.fields.records, new_field);
    if (std::ranges::any_of(read.fields.records, is_malformed))
        throw AppError("The signed output contains a malformed historical signature field.");
    std::vector<CheckedSignature> signatures;
    try {
        // The records are moved away here, so the tests that need them have to stand above.
        signatures = check_signatures(file, std::move(read));
    } catch (const morvel::MorvelError& error) {
        throw AppError("Signed output verification failed: " + error.display());
    }
    for (const CheckedSignature& signature : signatures) {
        // The first unsound signature ends the check, so the answer below is given only when all
        // are sound.
        if (!is_sound(signature.verification))
            throw refusal_for(signature.verification, new_field, !file.is_to_be_signed);
    }
    return signatures;
}

AppError shown_otherwise() {
    return AppError(
        "Other programs would show something else in this document than you see here. Print it "
        "into a new PDF, and sign that one.");
}

void require_unprotected(const SharedBytes& file) {
    if (!pdfobj::is_encrypted(file)) return;
    throw AppError("A protected document cannot be signed. Save a copy without a password first.");
}

std::vector<CheckedSignature> require_signable(SignedFile file, const std::string& new_field) {
    // Stands before the opening of the file, so that the advice about the password comes first.
    require_unprotected(file.bytes);
    try {
        // Without signatures there is nothing to verify, and the empty list is a good answer, not
        // a failure.
        if (!morvel::has_signatures(pdfobj::Document::open(file.bytes))) return {};
    } catch (const pdfobj::PdfError&) {
        throw AppError(AppError::InvalidPdf);
    }
    // Set on this function's own copy. It turns on the limits of earlier signers and picks the
    // refusals meant for a document not yet signed.
    file.is_to_be_signed = true;
    return require_sound_signatures(file, new_field);
}

}  // namespace orvan::sign

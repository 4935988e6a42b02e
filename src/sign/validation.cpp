/*
 * Judges the signatures of a file and writes the verdict on one of them as JSON. The path goes
 * from reading and cryptographic checks over all signatures, through a possible raise of the
 * level, to the choice of the wanted field and then the qualification, which runs in parallel. The
 * report needs a result that has been through all of this, since it combines verification,
 * dictionary entries and qualification. Its words come from tables that are indexed by enum
 * values.
 */
#include "validation.h"

#include "alike_names.h"
#include "base/app_error.h"
#include "base/parallel.h"
#include "cert/certificate_info.h"
#include "ltv/validation_data.h"
#include "morvel/core/errors.h"

namespace orvan::sign {

namespace {

using morvel::Answer;
using morvel::SignatureVerification;
using trust::TrustListSnapshot;

// The signatures and the revocation data that the file itself carries, kept together because the
// qualification needs both after the reading is done.
struct Checked {
    std::vector<SignatureValidation> signatures;
    trust::RevocationSources sources;  // by which to judge their qualification
};

Checked check(const SignedFile& file, const TrustListSnapshot* trust_list) {
    Checked checked;
    ReadSignatures read = read_signatures(file);
    // Must run while the store and the fields are still in place, as the next two statements move
    // them away.
    checked.sources.kept = carried_revocation(read);
    // Taken out before the rest is handed to the check, because the loop still needs it for every
    // signature.
    const auto security_store = std::move(read.security_store);
    for (CheckedSignature& signature : check_signatures(file, std::move(read))) {
        // Nobody can certify what others have signed.
        if (!checked.signatures.empty()) signature.inspected.docmdp_permissions.reset();
        // A reference into the signature, so the raise has to happen before the signature is moved
        // into the list. Only B-T rises to B-LT, and only when the file has a security store and
        // nothing is missing for long-term checks. A B-B signature stays B-B however complete the
        // store is.
        morvel::PadesLevel& level = signature.verification.pades_level;
        if (level == morvel::PadesLevel::BaselineT && security_store &&
            missing_long_term_data(signature, security_store, trust_list).empty()) {
            level = morvel::PadesLevel::BaselineLt;
        }
        // The qualification starts out empty; validate_signatures fills it in later.
        checked.signatures.push_back({std::move(signature), {}});
    }
    return checked;
}

using Word = std::optional<std::string_view>;

// In the order of the values that they stand for.
constexpr std::string_view validities[] = {"valid", "valid", "invalidDigest", "unknown"};
constexpr Word obstacles[] = {std::nullopt, "certificateIsMissing", "methodIsUnknown",
                              "partIsUnsigned", "hasSecondReading"};
// The last two values have no word, so the report then names no level.
constexpr Word levels[] = {"B-B", "B-T", "B-LT", "B-LTA", std::nullopt, std::nullopt};
constexpr std::string_view services[] = {"granted", "withdrawn", "unknown", "unsupportedForeign"};
constexpr std::string_view revocations[] = {"valid", "revoked", "invalid", "indeterminate"};

// The enum's number is the index, so a value that is added or moved in an enum needs the same
// change in its table. In the levels, for example, value 2 reads "B-LT".
auto word_for(const auto& words, auto value) {
    return words[static_cast<std::size_t>(value)];
}

// What the signer's certificate was, by the signature's own account, when it was used.
std::optional<std::string_view> flaw_of(const SignatureVerification& verification) {
    // A certificate's dates come first: one that is both expired and exchangeable is reported as
    // expired. The exchangeable flag is looked at for all other chain states, good or bad.
    switch (verification.chain_status.kind) {
        case morvel::ChainStatus::Kind::Expired:
            return "expired";
        case morvel::ChainStatus::Kind::NotYetValid:
            return "notYetValid";
        default:
            if (verification.is_signer_exchangeable) return "exchangeable";
            return std::nullopt;
    }
}

void write_signer(JsonWriter& json, const SignatureVerification& verification) {
    cert::CertificateInfo signer;
    std::string issuer;
    // With a certificate the details come from it, and issuerName prefers the issuer's short
    // common name to the full one. Without it the subject is merely what the signature states, and
    // the issuer fields stay empty.
    if (verification.signer_certificate) {
        signer = cert::describe_certificate(*verification.signer_certificate);
        issuer = verification.signer_certificate->issuer_common_name().value_or(signer.issuer);
    } else {
        signer.subject = verification.signer_subject.value_or("");
    }
    // A missing common name is replaced by the subject that the verification reports. If there is
    // none either, the name used for the guises below is the subject, which may be empty.
    if (!signer.subject_common_name) signer.subject_common_name = verification.signer_subject;
    const std::string name = signer.subject_common_name.value_or(signer.subject);
    json.members({{"signerCommonName", signer.subject_common_name},
                  {"signerSubject", signer.subject},
                  {"signerIssuer", signer.issuer},
                  {"issuerName", issuer},
                  {"signerFingerprint", signer.sha256_fingerprint}});
    json.key("signerGuises").list(guises_of(name));
}

std::string_view source_of(const morvel::RevocationStatus& revocation) {
    using Kind = morvel::RevocationStatus::Kind;
    // The source is named just for an answer that says valid or revoked. In the other cases it
    // would suggest that a usable answer had come from there.
    if (revocation.kind != Kind::Valid && revocation.kind != Kind::Revoked) return "unavailable";
    return revocation.source == morvel::RevocationSource::Ocsp ? "ocsp" : "crl";
}

void write_qualification(JsonWriter& json, const QualificationOutcome& outcome) {
    // Status and message key are chosen together from the whole outcome, so that they cannot
    // contradict each other. The key is a fixed prefix with the chosen suffix.
    const QualificationMessage message = select_qualification_message(outcome);
    json.members(
        {{"qualifiedStatus", message.status},
         {"qualifiedMessageKey", "validation.qualified.message." + std::string(message.key_suffix)},
         {"trustListSequence", outcome.trust_list_sequence},
         {"serviceStatus", word_for(services, outcome.service_status)},
         {"serviceIdentity", outcome.service_identity},
         {"revocationStatus", word_for(revocations, outcome.revocation.kind)},
         {"revocationSource", source_of(outcome.revocation)}});
}

}  // namespace

std::vector<SignatureValidation> validate_signatures(const SignedFile& file,
                                                     const TrustListSnapshot* trust_list,
                                                     const std::optional<std::string>& field_name) {
    try {
        // The other signatures tell what was changed after this one.
        Checked checked = check(file, trust_list);
        // The filter comes after the check, and without a field name it removes nothing. Filtering
        // earlier would also change which signature counts as the first one and keeps its
        // certification.
        std::erase_if(checked.signatures, [&](const SignatureValidation& signature) {
            return field_name && signature.verification.field_name != field_name;
        });
        // Thrown inside the try block, so that an unknown field name gets the same wrapping into
        // an AppError as the other verification errors.
        if (checked.signatures.empty())
            throw morvel::VerifyError(morvel::VerifyError::Kind::SignatureFieldNotFound,
                                      field_name.value_or(""));
        // Issuers may take seconds to answer.
        run_parallel(checked.signatures.size(), [&](std::size_t i, std::size_t) {
            // Each task writes to the element of its own index, and the list does not grow or
            // shrink meanwhile, so the elements need no lock.
            SignatureValidation& signature = checked.signatures[i];
            signature.qualification =
                qualify_signature(signature.verification, trust_list, checked.sources);
        });
        // The list is a member of a local object, which a plain return would copy.
        return std::move(checked.signatures);
    } catch (const morvel::MorvelError& error) {
        // Callers can tell a document without signatures from a failed check by the code. It is
        // set for that one kind of VerifyError, so an unknown field name gets the general code.
        const auto* problem = dynamic_cast<const morvel::VerifyError*>(&error);
        const bool has_none =
            problem != nullptr && problem->kind() == morvel::VerifyError::Kind::NoSignatures;
        throw AppError(
            (field_name ? "Could not verify signature: " : "Could not verify signatures: ") +
                error.display(),
            has_none ? AppError::NoSignatures : AppError::Msg);
    }
}

void write_validation_report(JsonWriter& json, const SignatureValidation& signature) {
    const SignatureVerification& verification = signature.verification;
    const morvel::InspectedSignature& inspected = signature.inspected;
    const std::string_view validity = word_for(validities, verification.status);
    // A definite answer about the latest revision decides. Only when it is not determined does the
    // plain question count, whether the signature covers the whole file. An answer of No therefore
    // wins even if the whole file is covered.
    const bool covers_whole_document = verification.covers_latest_revision == Answer::NotDetermined
                                           ? verification.covers_whole_file
                                           : verification.covers_latest_revision == Answer::Yes;
    // Taken from the qualification and not from the presence of a time-stamp text, so a stamp that
    // was merely read does not make the time proven.
    const bool time_is_proven =
        signature.qualification.time_basis == QualificationOutcome::TimeBasis::TrustedTimestamp;

    const morvel::ByteRange& range = verification.byte_range;
    const auto write_place = [](JsonWriter& writer, const morvel::HiddenContent& content) {
        writer.object({{"page", content.page}, {"fieldName", content.field_name}});
    };
    const auto write_mark = [](JsonWriter& writer, const morvel::LaterPlace& place) {
        writer.object({{"page", place.page},
                       {"fieldName", place.field_name},
                       {"isPagePink", place.is_page_pink},
                       {"rect", place.rect, write_norm_rect}});
    };
    const auto write_addition = [](JsonWriter& writer, const morvel::LaterAddition& addition) {
        // Indexed by the kind of addition, so its order has to follow that enum.
        constexpr std::string_view kinds[] = {"comment", "field", "signature"};
        writer.object({{"kind", word_for(kinds, addition.kind)},
                       {"fieldName", addition.field_name},
                       {"page", addition.page},
                       {"isUnclear", addition.is_unclear}});
    };
    // The object opened here is closed at the very end. The signer and the qualification add their
    // members to it and so have to be written in between.
    json.begin_object().key("fieldName").value(verification.field_name);
    write_signer(json, verification);
    // A signature that is not trusted is called "notEvaluated", not untrusted. documentIntact
    // needs both a valid signature and no modification after signing, so it can be false while
    // validity still says "valid".
    json.members({{"signingTime", verification.signing_time_text},
                  {"reason", inspected.reason},
                  {"location", inspected.location},
                  {"validity", validity},
                  {"trusted", verification.trusted},
                  {"trustStatus", verification.trusted ? "trusted" : "notEvaluated"},
                  {"documentIntact", validity == "valid" && !verification.modified_after_signing},
                  {"coversWholeDocument", covers_whole_document},
                  {"obstacle", word_for(obstacles, verification.cms_check.obstacle)},
                  {"certificateFlaw", flaw_of(verification)},
                  {"message", verification.summary},
                  {"subFilter", inspected.subfilter},
                  {"padesLevel", word_for(levels, verification.pades_level)},
                  {"timestamp", verification.timestamp_time_text}});
    write_qualification(json, signature.qualification);
    // A certification with permission 3 allows comments, while 1 and 2 do not. Without a
    // certification the default of 3 applies, so comments are taken. Since check() clears the
    // permission of later signatures, only the first can be reported as certified. signedLength is
    // the end of the second signed range: for [0, 1000, 3000, 500] it is 3500, which includes the
    // gap that holds the signature.
    json.members(
        {{"fieldLocked", inspected.field_lock == "all"},
         {"docMdpCertified", inspected.docmdp_permissions.has_value()},
         {"takesComments", inspected.docmdp_permissions.value_or(3) == 3},
         {"validationTimeBasis", time_is_proven ? "trustedTimestamp" : "unprovenSigningTime"},
         {"signedLength", range[2] + range[3]}});
    // These lists are written even when they are empty.
    json.key("coveredLater").list(verification.hidden_content, write_place);
    json.key("laterPlaces").list(verification.later_places, write_mark);
    json.key("laterAdditions").list(verification.later_additions, write_addition).end_object();
}

}  // namespace orvan::sign

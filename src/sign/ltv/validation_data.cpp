/*
 * Gathers certificates and revocation data for a signature and appends them to the signed PDF as a
 * DSS update, or tells what is lacking there. Each way in collects a DssData and the
 * LongTermSubjects to be checked, adds the time-stamp's certificates to both, and hands them to
 * the library. embed_online_ltv() asks the network for everything and tolerates most failures;
 * embed_prepared_ltv() starts from the preflight's evidence and turns runtime errors into
 * AppError. missing_long_term_data() changes no file.
 */
#include "validation_data.h"

#include <algorithm>
#include <iostream>

#include "base/app_error.h"
#include "morvel/core/errors.h"
#include "morvel/verify/timestamp.h"
#include "trust/service_match.h"

namespace orvan::sign {

namespace {

using morvel::Certificate;
using morvel::DssData;
using morvel::LongTermSubjects;

// One limit for OCSP, CRL and issuer requests alike.
constexpr std::chrono::seconds request_timeout(8);

morvel::LongTermSources sources() {
    morvel::LongTermSources sources;
    sources.ocsp.timeout = sources.crl.timeout = sources.issuers.timeout = request_timeout;
    return sources;
}

struct NewSignature {
    std::string vri_key;
    morvel::CmsCheckResult cms;
};

// Reads the signature back from the finished file, as its VRI key and its time-stamp are needed. A
// missing field is a runtime_error, which each caller treats in its own way.
NewSignature read_new_signature(const SharedBytes& file, const std::string& field_name) {
    const pdfobj::Document document = pdfobj::Document::open(file);
    const auto signatures = morvel::inspect_signatures(document).signatures;
    const auto found =
        std::ranges::find(signatures, field_name, &morvel::InspectedSignature::field_name);
    if (found == signatures.end() || !found->object_number) {
        throw std::runtime_error("signed PDF has no signature field named " + field_name);
    }
    return {found->vri_keys.at(0),
            morvel::verify_cms_signature(
                morvel::read_signature_contents(document, *found->object_number), std::nullopt)};
}

// Without a trusted list there are no anchors. The certificates are left empty for the caller to
// fill.
LongTermSubjects subjects_known_to(const trust::TrustListSnapshot* trust_list,
                                   morvel::UtcTime time) {
    LongTermSubjects subjects{.certificates = {}, .anchors = {}, .time = time};
    if (trust_list != nullptr) subjects.anchors = trust::certificates_of(*trust_list);
    return subjects;
}

// The others that came with the time-stamp help to check its server's.
void add_timestamp_server(const std::optional<Bytes>& token, LongTermSubjects& subjects,
                          DssData& data) {
    if (!token) return;
    const std::vector<Certificate> certificates = morvel::certificates_of_token(*token);
    if (certificates.empty()) return;
    // The first certificate is taken for the server's and becomes a subject to be checked; the
    // whole set, this one included, goes into the data.
    subjects.certificates.push_back(certificates.front());
    for (const Certificate& certificate : certificates)
        add_dss_certificate(data, certificate.der());
}

void refuse_revoked(const std::vector<Certificate>& revoked, const Certificate& signer) {
    if (revoked.empty()) return;
    // The signer's own certificate goes first, as its message differs, even if an issuer is
    // revoked as well.
    if (std::ranges::find(revoked, signer) != revoked.end()) {
        throw AppError(
            "The certificate has been revoked or suspended, so its signature would not be valid. "
            "Nothing was signed.");
    }
    throw AppError("The certificate of " +
                   revoked.front().common_name().value_or(revoked.front().subject_text()) +
                   ", on which the signature would rest, has been revoked. Nothing was signed.");
}

// A copy of what data holds at this moment: what is added later reaches the store but not the
// entry. The callers choose their moment by this.
morvel::VriEntry entry_of(const DssData& data) {
    return {data.certificates, data.ocsp_responses, data.crls};
}

}  // namespace

SharedBytes embed_online_ltv(const SharedBytes& signed_file, const std::string& field_name,
                             const std::vector<Bytes>& chain,
                             const trust::TrustListSnapshot* trust_list) {
    try {
        const NewSignature signature = read_new_signature(signed_file, field_name);
        const Certificate signer = signature.cms.signer_certificate.value();
        DssData data;
        for (const Bytes& certificate : chain)
            add_dss_certificate(data, certificate);
        LongTermSubjects subjects = subjects_known_to(trust_list, morvel::current_time());
        // This replaces the list, so it has to come before add_timestamp_server(), which appends
        // to it.
        subjects.certificates = {signer};
        add_timestamp_server(signature.cms.timestamp_token, subjects, data);
        // Fills data from the network. The refusal comes before anything is written.
        refuse_revoked(build_dss_data(data, subjects, sources()).revoked, signer);
        // After the gathering, so that the entry of this signature also lists what was fetched.
        data.vri[signature.vri_key] = entry_of(data);
        return share(morvel::write_dss_update(signed_file, data));
    } catch (const AppError&) {
        // A revoked certificate has to stop the caller, while the failures caught below cost no
        // more than the additional data.
        throw;
    } catch (const std::exception& error) {
        std::cerr << "Could not append PAdES DSS data: " << error.what() << '\n';
        return signed_file;
    }
}

SharedBytes embed_prepared_ltv(const SharedBytes& signed_file, const std::string& field_name,
                               const portal_signing::PreparedSigningOperation& prepared) {
    // A copy, so the prepared evidence stays as the preflight left it. prepared.evidence must be
    // set.
    DssData data = prepared.evidence->dss;
    if (data.certificates.empty()) {
        throw AppError(
            "Portal LTV embedding failed: prepared DSS has no validated certificate path");
    }
    // One kind is enough: OCSP responses or revocation lists.
    if (data.ocsp_responses.empty() && data.crls.empty()) {
        throw AppError(
            "Portal LTV embedding failed: prepared DSS has no validated revocation evidence");
    }
    try {
        const NewSignature signature = read_new_signature(signed_file, field_name);
        // Portals expect exactly what was prepared there. The rest of the store is for everybody.
        data.vri[signature.vri_key] = entry_of(data);
        // The signer is not among the subjects, since its evidence was prepared. What is gathered
        // now is for the time-stamp's server, if there is a time-stamp.
        LongTermSubjects subjects =
            subjects_known_to(prepared.trust_list.get(), morvel::current_time());
        add_timestamp_server(signature.cms.timestamp_token, subjects, data);
        build_dss_data(data, subjects, sources());
        return share(morvel::write_dss_update(signed_file, data));
    } catch (const std::runtime_error& error) {
        throw AppError(std::string("Portal LTV embedding failed: ") + error.what());
    }
}

std::vector<morvel::MissingData> missing_long_term_data(
    const CheckedSignature& signature, const std::optional<morvel::DssSnapshot>& security_store,
    const trust::TrustListSnapshot* trust_list) {
    const morvel::SignatureVerification& verification = signature.verification;
    if (!verification.signer_certificate) return {};
    DssData data;
    if (security_store) {
        // The store's general part and the signature's own entry are merged, since a certificate
        // or response may stand in either.
        data = {security_store->certs, security_store->ocsps, security_store->crls, {}};
        if (const auto* own = find_vri(*security_store, signature.inspected)) {
            for (const Bytes& certificate : own->certs)
                add_dss_certificate(data, certificate);
            for (const Bytes& response : own->ocsps)
                add_dss_ocsp_response(data, response);
            for (const Bytes& list : own->crls)
                add_dss_crl(data, list);
        }
    }
    // Certificates inside the signature count as present, too.
    for (const Certificate& certificate : verification.embedded_certificates)
        add_dss_certificate(data, certificate.der());
    // Judged at the time that the time-stamp states, or now if there is none.
    LongTermSubjects subjects = subjects_known_to(
        trust_list, verification.stated_timestamp_time.value_or(morvel::current_time()));
    subjects.certificates = {*verification.signer_certificate};
    add_timestamp_server(verification.timestamp_token, subjects, data);
    // No sources are passed here: the answer rests on what was collected above.
    return check_long_term_data(data, subjects).missing;
}

}  // namespace orvan::sign

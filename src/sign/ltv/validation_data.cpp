#include "validation_data.h"

#include <algorithm>
#include <iostream>

#include "base/app_error.h"
#include "morvel/core/errors.h"
#include "morvel/inspect/signature_inventory.h"
#include "morvel/ltv/crl.h"
#include "morvel/ltv/dss.h"
#include "morvel/ltv/ocsp_response.h"

namespace orvan::sign {

namespace {

constexpr std::chrono::seconds request_timeout(8);

// Names all of the data as what belongs to this signature.
void assign_to_signature(morvel::DssData& dss, const SharedBytes& file,
                         const std::string& field_name) {
    const pdfobj::Document document = pdfobj::Document::open(file);
    const auto signatures = morvel::inspect_signatures(document).signatures;
    const auto found =
        std::ranges::find(signatures, field_name, &morvel::InspectedSignature::field_name);
    if (found == signatures.end() || !found->object_number) {
        throw std::runtime_error("signed PDF has no signature field named " + field_name);
    }
    const Bytes contents = morvel::read_signature_contents(document, *found->object_number);
    dss.vri[morvel::compute_vri_key(contents)] = {dss.certificates, dss.ocsp_responses, dss.crls};
}

std::vector<morvel::Certificate> parse_chain(const std::vector<Bytes>& chain) {
    std::vector<morvel::Certificate> certificates;
    for (const Bytes& der : chain) {
        try {
            certificates.push_back(morvel::Certificate::parse(der));
        } catch (const morvel::DerError& error) {
            std::cerr << "Skipping malformed certificate in LTV chain: " << error.what() << '\n';
        }
    }
    return certificates;
}

// By the answers that have just come from the issuer. What does not hold as an answer says nothing.
bool is_revoked(const std::vector<morvel::Certificate>& chain, const morvel::DssData& answers) {
    if (chain.size() < 2) return false;
    const morvel::Certificate& signer = chain[0];
    const morvel::Certificate& issuer = chain[1];
    const morvel::UtcTime now = morvel::current_time();
    const auto says_so = [](const auto& read) {
        try {
            return read().kind == morvel::RevocationStatus::Kind::Revoked;
        } catch (const morvel::MorvelError&) {
            return false;
        }
    };
    return std::ranges::any_of(answers.ocsp_responses,
                               [&](const Bytes& response) {
                                   return says_so([&] {
                                       return morvel::validate_ocsp_response(
                                           response, signer.serial(), issuer, {}, {}, now);
                                   });
                               }) ||
           std::ranges::any_of(answers.crls, [&](const Bytes& list) {
               return says_so([&] { return morvel::check_crl(list, signer, issuer, {}, now); });
           });
}

}  // namespace

LtvResult embed_online_ltv(const SharedBytes& signed_file, const std::string& field_name,
                           const std::vector<Bytes>& chain) {
    morvel::DssData dss;
    const std::vector<morvel::Certificate> certificates = parse_chain(chain);
    try {
        for (const Bytes& certificate : chain)
            morvel::add_dss_certificate(dss, certificate);
        morvel::OcspFetcher ocsp;
        morvel::CrlFetcher crl;
        ocsp.timeout = crl.timeout = request_timeout;
        morvel::build_dss_data(dss, certificates, ocsp, crl);
    } catch (const std::exception& error) {
        std::cerr << "Could not append PAdES DSS data: " << error.what() << '\n';
        return {signed_file};
    }
    if (is_revoked(certificates, dss)) {
        throw AppError(
            "The certificate has been revoked or suspended, so its signature would not be valid. "
            "Nothing was signed.");
    }
    try {
        assign_to_signature(dss, signed_file, field_name);
        return {share(morvel::write_dss_update(signed_file, dss)),
                !dss.ocsp_responses.empty() || !dss.crls.empty()};
    } catch (const std::exception& error) {
        std::cerr << "Could not append PAdES DSS data: " << error.what() << '\n';
        return {signed_file};
    }
}

SharedBytes embed_prepared_ltv(const SharedBytes& signed_file, const std::string& field_name,
                               const portal_signing::PreparedEvidence& evidence) {
    morvel::DssData dss = evidence.dss;
    if (dss.certificates.empty()) {
        throw AppError(
            "Portal LTV embedding failed: prepared DSS has no validated certificate path");
    }
    if (dss.ocsp_responses.empty() && dss.crls.empty()) {
        throw AppError(
            "Portal LTV embedding failed: prepared DSS has no validated revocation evidence");
    }
    try {
        assign_to_signature(dss, signed_file, field_name);
        return share(morvel::write_dss_update(signed_file, dss));
    } catch (const std::runtime_error& error) {
        throw AppError(std::string("Portal LTV embedding failed: ") + error.what());
    }
}

}  // namespace orvan::sign

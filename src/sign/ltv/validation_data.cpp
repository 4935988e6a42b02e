#include "validation_data.h"

#include <algorithm>
#include <iostream>

#include "base/app_error.h"
#include "morvel/core/errors.h"
#include "morvel/inspect/signature_inventory.h"
#include "morvel/ltv/dss.h"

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

}  // namespace

LtvResult embed_online_ltv(const SharedBytes& signed_file, const std::string& field_name,
                           const std::vector<Bytes>& chain) {
    try {
        morvel::DssData dss;
        for (const Bytes& certificate : chain)
            morvel::add_dss_certificate(dss, certificate);
        morvel::OcspFetcher ocsp;
        morvel::CrlFetcher crl;
        ocsp.timeout = crl.timeout = request_timeout;
        morvel::build_dss_data(dss, parse_chain(chain), ocsp, crl);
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

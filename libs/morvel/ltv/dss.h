#pragma once

#include <map>
#include <string>
#include <vector>

#include "revocation_check.h"

namespace morvel {

// The validation data that belongs to one signature.
struct VriEntry {
    std::vector<Bytes> certificates;
    std::vector<Bytes> ocsp_responses;
    std::vector<Bytes> crls;
};

// What a document's security store (/DSS) is to hold, so that its signatures can still be checked
// when the issuers no longer answer. All in DER.
struct DssData {
    std::vector<Bytes> certificates;
    std::vector<Bytes> ocsp_responses;
    std::vector<Bytes> crls;
    std::map<std::string, VriEntry> vri;  // see compute_vri_key

    bool empty() const;
};

// Certificates and CRLs are kept once; responses, which differ in their times, always.
void add_dss_certificate(DssData& data, Bytes der);
void add_dss_ocsp_response(DssData& data, Bytes der);
void add_dss_crl(DssData& data, Bytes der);

// The file with the data appended as an update, merged with the store it may have already; the
// same bytes when there is no data. Throws LtvError, also for encrypted files.
Bytes write_dss_update(const orvan::SharedBytes& pdf, const DssData& data);

}  // namespace morvel

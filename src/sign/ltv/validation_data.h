#pragma once

#include <string>
#include <vector>

#include "base/bytes.h"
#include "morvel/ltv/long_term_data.h"
#include "portal_signing/prepared_signing.h"
#include "sign/signed_file.h"
#include "trust/trust_list.h"

namespace orvan::sign {

// Adds what others need to check the signature in later years: its certificates, those of its
// time-stamp, and, as far as their issuers answer, that none of them had been revoked. What goes
// wrong is told on standard error only: the signature is good without it, and
// missing_long_term_data() tells what it lacks. Throws AppError when a certificate is revoked.
//
// Nobody needs more about the services of the trusted list, which may be null.
SharedBytes embed_online_ltv(const SharedBytes& signed_file, const std::string& field_name,
                             const std::vector<Bytes>& chain,
                             const trust::TrustListSnapshot* trust_list);

// Adds what a preflight has gathered for this signature. A signature for a portal is nothing
// without it: throws AppError. What is known about its time-stamp comes with it, if there is any.
SharedBytes embed_prepared_ltv(const SharedBytes& signed_file, const std::string& field_name,
                               const portal_signing::PreparedSigningOperation& prepared);

// What a strict checker will lack in later years, by what the file holds.
std::vector<morvel::MissingData> missing_long_term_data(
    const CheckedSignature& signature, const std::optional<morvel::DssSnapshot>& security_store,
    const trust::TrustListSnapshot* trust_list);

}  // namespace orvan::sign

#pragma once

#include <optional>
#include <vector>

#include "dss.h"

namespace morvel {

// What an issuer's answer, kept for later years, said about a certificate when it was given.
struct KeptAnswer {
    RevocationStatus status;
    UtcTime first{}, last{};               // of the times that it names for itself
    std::optional<UtcTime> next_update;    // when the issuer meant to say it anew
    std::optional<Certificate> responder;  // who signed an OCSP response
};

// All that was kept about a certificate, judged as of its own time. Revocations count up to
// `latest`. What is not signed for this issuer, or is about other certificates, is passed over.
std::vector<KeptAnswer> find_kept_answers(const DssData& kept, const Certificate& certificate,
                                          const Certificate& issuer, UtcTime latest);

}  // namespace morvel

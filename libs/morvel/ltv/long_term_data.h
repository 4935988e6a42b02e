#pragma once

#include <vector>

#include "dss.h"
#include "issuer_chain.h"

namespace morvel {

// Something without which a certificate cannot be checked when nobody can be asked any more.
struct MissingData {
    enum class Kind : std::uint8_t {
        Issuer,      // the certificate of whoever issued it
        Revocation,  // an answer whether it was revoked
    };
    Kind kind = Kind::Issuer;
    Certificate certificate;
};

struct LongTermVerdict {
    std::vector<MissingData> missing;
    std::vector<Certificate> revoked;
};

// Certificates that have to stand on their own in later years: a signer's, a time-stamp server's.
struct LongTermSubjects {
    std::vector<Certificate> certificates;
    std::vector<Certificate> anchors;  // trusted as they are; so is every root above a subject
    UtcTime time{};                    // when they were used
};

// Goes from each subject up to its anchor, and looks for what a strict checker asks for on the way:
// every issuer's certificate, and for each one below the anchor an answer that was current at the
// time, or came later. So do those who signed the answers need it.
LongTermVerdict check_long_term_data(const DssData& data, const LongTermSubjects& subjects);

struct LongTermSources {
    OcspFetcher ocsp;
    CrlFetcher crl;
    IssuerFetcher issuers;
};

// Adds the subjects and all that is missing for them and can be had from those who issued them.
// Answers what is missing then. Nothing that was there is removed.
LongTermVerdict build_dss_data(DssData& data, const LongTermSubjects& subjects,
                               const LongTermSources& sources);

}  // namespace morvel

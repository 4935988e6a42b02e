#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "morvel/core/certificate.h"
#include "qualifications.h"
#include "trust_list_metadata.h"

namespace orvan::trust {

// A service that the state supervises, such as an authority that issues certificates.
struct TrustService {
    struct State {
        std::string type;    // see the names below
        std::string status;  // likewise
        morvel::UtcTime since{};
        ServiceExtensions extensions = {};
    };

    std::string name;
    std::vector<Bytes> certificates;  // DER; any of them stands for the service
    std::vector<State> states;        // by time; each holds until the next begins

    const State* state_at(morvel::UtcTime time) const;  // null before the first
};

// The names that ETSI TS 119 612 gives to types and states.
inline constexpr std::string_view issues_qualified_certificates =
    "http://uri.etsi.org/TrstSvc/Svctype/CA/QC";
inline constexpr std::string_view makes_qualified_timestamps =
    "http://uri.etsi.org/TrstSvc/Svctype/TSA/QTST";
inline constexpr std::string_view granted =
    "http://uri.etsi.org/TrstSvc/TrustedList/Svcstatus/granted";

// The national trusted list, after its signature was found good.
struct TrustListSnapshot {
    TrustListMetadata metadata;
    morvel::UtcTime next_update{};  // from then on the list proves nothing
    std::vector<TrustService> services;
};

struct TrustedServices {
    std::vector<const TrustService*> granted, withdrawn;  // of those looked through
};

// The services that had the type at that time.
TrustedServices lookup_trusted_services_at(std::span<const TrustService> services,
                                           std::string_view type, morvel::UtcTime time);

// Reads a list that one of the signers has signed as a whole. Throws AppError for any other.
TrustListSnapshot read_trust_list(ByteView xml, std::span<const morvel::Certificate> signers,
                                  morvel::UtcTime now);

}  // namespace orvan::trust

#pragma once

#include <optional>
#include <span>

#include "revocation_evidence.h"
#include "trust_list.h"

namespace orvan::trust {

// How the trusted list stands to whoever issued a certificate.
enum class ServiceStatus : std::uint8_t { Granted, Withdrawn, Unknown, UnsupportedForeign };

struct IssuingService {
    ServiceStatus status = ServiceStatus::Unknown;
    const TrustService* service = nullptr;  // granted or withdrawn
    // The certificate, its issuers, and last the service's own certificate. Only the signatures
    // were looked at, not the times.
    std::vector<morvel::Certificate> path;
    // No issuer is missing, so that a service that was not found is not in the list.
    bool is_pool_complete = false;
    // Of all granted entries that stand for this issuer: lists may have several.
    std::vector<Qualification> qualifications;
};

// Who of those that issue qualified certificates stands behind this one. The pool has certificates
// that may lie between the two.
IssuingService find_issuing_service(const TrustListSnapshot& list,
                                    const morvel::Certificate& certificate,
                                    const std::vector<morvel::Certificate>& pool,
                                    morvel::UtcTime time);

// Of all services of the list, whatever they do and whether they still may.
std::vector<morvel::Certificate> certificates_of(const TrustListSnapshot& list);

// The granted time-stamp service to which an authority or its issuer belongs; null for any other.
const TrustService* match_timestamp_service(const TrustListSnapshot& list,
                                            const morvel::Certificate& authority,
                                            morvel::UtcTime time);

// Whether the authority that such a service has matched may be relied on for that time. A
// certificate that the list itself names is vouched for by the list.
morvel::RevocationStatus check_timestamp_authority(const TrustService& service,
                                                   const morvel::Certificate& authority,
                                                   morvel::UtcTime time,
                                                   const RevocationSources& sources);

struct QualifiedTimestamp {
    morvel::UtcTime time{};
    const TrustService* service = nullptr;
    morvel::Certificate authority;
};

// What a time-stamp over these bytes proves. Nothing when it does not fit them, when it lies in the
// future, or when its authority is none that the state supervised at that time. Its certificate may
// have been revoked all the same: see check_timestamp_authority().
std::optional<QualifiedTimestamp> find_qualified_timestamp(const TrustListSnapshot& list,
                                                           ByteView token, ByteView stamped,
                                                           morvel::UtcTime now);

// Tells services apart: the first certificate by which the list names it. Empty without one.
Bytes identity_of(const TrustService& service);

}  // namespace orvan::trust

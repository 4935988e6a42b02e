/*
 * Connects certificates and time-stamps with the services of the trusted list that stand behind
 * them. The services are first narrowed to those of the right type at the time in question, and
 * then each one's certificates serve as trust anchors for the chain at hand. For an issuer the
 * result holds the path and the qualifications; for a time-stamp it holds the time, the service
 * and the authority. The results point into the snapshot's services, so the snapshot has to
 * outlive them.
 */
#include "service_match.h"

#include <openssl/x509.h>

#include <algorithm>

#include "morvel/core/errors.h"
#include "morvel/trust/trust_store.h"
#include "morvel/verify/timestamp.h"

namespace orvan::trust {

namespace {

using morvel::Certificate;
using morvel::UtcTime;

// One certificate that can't be parsed doesn't spoil the others of the service.
std::vector<Certificate> certificates_of(const TrustService& service) {
    std::vector<Certificate> certificates;
    for (const Bytes& der : service.certificates) {
        try {
            certificates.push_back(Certificate::parse(der));
        } catch (const morvel::DerError&) {
            // It can be nobody's issuer.
        }
    }
    return certificates;
}

// The chain, cut off or completed so that it ends with one of the service's certificates.
std::optional<std::vector<Certificate>> find_path(const TrustService& service,
                                                  std::vector<Certificate> chain) {
    // With a chain of leaf, A and B, an anchor A gives leaf and A. An anchor C that issued B isn't
    // in the chain, so nothing is erased and the result is leaf, A, B and C.
    const std::vector<Certificate> anchors = certificates_of(service);
    try {
        const Certificate& anchor =
            morvel::verify_chain_against_trust_store(anchors, chain, std::nullopt);
        const auto place = std::ranges::find(chain, anchor);
        // A service's own certificate was issued by somebody else.
        if (place == chain.begin()) return std::nullopt;
        chain.erase(place, chain.end());
        chain.push_back(anchor);
        return chain;
    } catch (const morvel::TrustError&) {
        return std::nullopt;
    }
}

// The chain must not be empty. It is complete when it ends in a self-issued certificate, or when
// the pool has one whose name is that of the top's issuer. Names are compared as encoded, and no
// signature is checked here.
bool is_pool_complete(const std::vector<Certificate>& chain, const std::vector<Certificate>& pool) {
    const Certificate& top = chain.back();
    return top.self_issued() || std::ranges::any_of(pool, [&](const Certificate& certificate) {
               return certificate.self_issued() &&
                      std::ranges::equal(certificate.subject(), top.issuer());
           });
}

// Looks at the first country in the issuer's name. An issuer without one isn't called foreign, so
// its status stays Unknown.
bool names_another_country(const Certificate& certificate) {
    const X509_NAME* issuer = X509_get_issuer_name(certificate.x509());
    const int index = X509_NAME_get_index_by_NID(issuer, NID_countryName, -1);
    if (index < 0) return false;
    const ASN1_STRING* country = X509_NAME_ENTRY_get_data(X509_NAME_get_entry(issuer, index));
    // The text comes with a length and needn't end in a zero, so it is never treated as a C
    // string.
    const std::string_view text(reinterpret_cast<const char*>(ASN1_STRING_get0_data(country)),
                                static_cast<std::size_t>(ASN1_STRING_length(country)));
    return text != "RS" && text != "rs";
}

}  // namespace

// Granted services are tried before withdrawn ones, so an issuer that has both kinds of entry
// counts as granted. A service that doesn't issue for signatures is passed over as if it weren't
// there.
IssuingService find_issuing_service(const TrustListSnapshot& list, const Certificate& certificate,
                                    const std::vector<Certificate>& pool, UtcTime time) {
    const auto services =
        lookup_trusted_services_at(list.services, issues_qualified_certificates, time);
    const std::vector<Certificate> chain = morvel::build_certificate_chain(certificate, pool);
    const auto find_among = [&](const std::vector<const TrustService*>& candidates,
                                ServiceStatus status) -> std::optional<IssuingService> {
        std::optional<IssuingService> found;
        for (const TrustService* service : candidates) {
            // The state can't be null: the lookup for the same time only returns services that
            // have one.
            const ServiceExtensions& extensions = service->state_at(time)->extensions;
            if (!extensions.is_for_signatures) continue;
            // Of two issuers with one name, the pool may have brought the wrong one.
            auto path = find_path(*service, {certificate});
            if (!path) path = find_path(*service, chain);
            if (!path) continue;
            // The first match supplies the service and its path. Later matches only add their
            // qualifications, so that a restriction in a second entry isn't missed.
            if (!found) found = IssuingService{status, service, std::move(*path), true, {}};
            std::ranges::copy(extensions.qualifications, std::back_inserter(found->qualifications));
        }
        return found;
    };
    if (auto found = find_among(services.granted, ServiceStatus::Granted)) return *found;
    if (auto found = find_among(services.withdrawn, ServiceStatus::Withdrawn)) return *found;
    IssuingService none;
    // Matters only when no service was found: with a gap in the pool, the missing issuer might
    // have led to one.
    none.is_pool_complete = is_pool_complete(chain, pool);
    if (names_another_country(certificate)) none.status = ServiceStatus::UnsupportedForeign;
    return none;
}

std::vector<Certificate> certificates_of(const TrustListSnapshot& list) {
    std::vector<Certificate> certificates;
    for (const TrustService& service : list.services)
        std::ranges::move(certificates_of(service), std::back_inserter(certificates));
    return certificates;
}

// Unlike the search for issuers, this one passes `time` to the chain check. The first granted
// service that fits wins.
const TrustService* match_timestamp_service(const TrustListSnapshot& list,
                                            const Certificate& authority, UtcTime time) {
    const auto services =
        lookup_trusted_services_at(list.services, makes_qualified_timestamps, time);
    for (const TrustService* service : services.granted) {
        try {
            morvel::verify_chain_against_trust_store(certificates_of(*service), {authority}, time);
            return service;
        } catch (const morvel::TrustError&) {
            // Another service's.
        }
    }
    return nullptr;
}

// To be called with the service and the time for which the authority was matched. With others the
// chain check may throw a TrustError, which isn't caught here.
morvel::RevocationStatus check_timestamp_authority(const TrustService& service,
                                                   const Certificate& authority, UtcTime time,
                                                   const RevocationSources& sources) {
    const std::vector<Certificate> anchors = certificates_of(service);
    const Certificate& issuer =
        morvel::verify_chain_against_trust_store(anchors, {authority}, time);
    // The list names this very certificate, so no issuer is asked and the answer is valid as of
    // now.
    if (issuer == authority) {
        return morvel::RevocationStatus::valid(morvel::RevocationSource::Ocsp, sources.clock());
    }
    return check_authority_revocation(authority, issuer, time, sources);
}

std::optional<QualifiedTimestamp> find_qualified_timestamp(const TrustListSnapshot& list,
                                                           ByteView token, ByteView stamped,
                                                           UtcTime now) {
    try {
        // Who is trusted is asked below, for the time that the token states.
        const auto check = morvel::verify_timestamp_token(token, stamped, {}, now);
        // The order counts: the stated time is read only once the signature and the imprint have
        // held. A time equal to `now` is still accepted.
        if (!check.signature_verified || !check.imprint_verified || *check.gen_time > now) {
            return std::nullopt;
        }
        const TrustService* service =
            match_timestamp_service(list, *check.tsa_certificate, *check.gen_time);
        // A sound token from an authority that no granted service covers proves no more than a
        // broken one.
        if (service == nullptr) return std::nullopt;
        return QualifiedTimestamp{*check.gen_time, service, *check.tsa_certificate};
    } catch (const morvel::VerifyError&) {
        return std::nullopt;
    }
}

// Returns the encoded certificate as a copy, which stays usable when the snapshot is gone.
Bytes identity_of(const TrustService& service) {
    return service.certificates.empty() ? Bytes() : service.certificates.front();
}

}  // namespace orvan::trust

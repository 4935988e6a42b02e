#pragma once

#include <span>
#include <string>
#include <vector>

#include "check_status.h"
#include "morvel/core/certificate.h"

namespace orvan::trust {

// What a certificate must be like for an entry of the trusted list to speak of it.
struct Condition {
    enum class Kind : std::uint8_t {
        All,  // of the parts; likewise the next two
        AtLeastOne,
        None,
        KeyUsage,  // the certificate has the value; likewise the next three
        Policy,
        ExtendedKeyUsage,
        SubjectAttribute,
        Unknown,  // nobody can tell whether it holds
    };

    Kind kind = Kind::Unknown;
    std::string value = {};  // the name of a key usage, else a dotted identifier
    std::vector<Condition> parts = {};
};

// What the list says of some of a service's certificates, whatever these say of themselves
// (ETSI TS 119 612, 5.5.9.2).
struct Qualification {
    std::vector<std::string> qualifiers;  // such as "NotQualified"
    Condition condition;
};

// What the list adds to a state of a service (5.5.9).
struct ServiceExtensions {
    // Some authorities issue qualified certificates only for seals or web sites.
    bool is_for_signatures = true;
    std::vector<Qualification> qualifications;
};

// Whether a certificate is qualified for signatures by what it says and what the list says of it.
// Indeterminate when the list contradicts itself, or may mean the certificate and may not.
CheckStatus judge_qc_semantics(const morvel::Certificate& certificate,
                               std::span<const Qualification> qualifications = {});

}  // namespace orvan::trust

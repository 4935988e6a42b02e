/*
 * Reads from a certificate's extensions what it claims about itself: its qualified statements, its
 * policies and its extended key usages. for_each_entry() walks the first two, which are lists of
 * sequences, and hands each entry's identifier and remaining fields to a callback;
 * evaluate_qc_semantics() turns these into flags. An absent extension leaves flags false and lists
 * empty, while a damaged one throws DerError.
 */
#include "qc_statements.h"

#include <algorithm>

#include "morvel/core/der_fields.h"

namespace orvan::trust {

namespace {

using morvel::DerFields;

constexpr std::uint8_t oid_tag = 0x06;
constexpr std::uint8_t sequence_tag = 0x30;

constexpr std::string_view qc_statements = "1.3.6.1.5.5.7.1.3";
constexpr std::string_view certificate_policies = "2.5.29.32";
constexpr std::string_view extended_key_usage = "2.5.29.37";

constexpr std::string_view qc_compliance = "0.4.0.1862.1.1";
constexpr std::string_view qc_sscd = "0.4.0.1862.1.4";
constexpr std::string_view qc_type = "0.4.0.1862.1.6";
constexpr std::string_view qc_type_signature = "0.4.0.1862.1.6.1";
constexpr std::string_view qcp_n_qscd = "0.4.0.194112.1.2";

DerFields take_sequence(DerFields& fields) {
    return DerFields(fields.take(sequence_tag, "", "not a SEQUENCE").value);
}

std::string take_oid(DerFields& fields) {
    return morvel::read_oid(fields.take(oid_tag, "", "not an OBJECT IDENTIFIER").value);
}

// Both extensions are lists of entries that begin with an identifier.
template <typename Use>
void for_each_entry(const morvel::Certificate& certificate, std::string_view extension,
                    const char* failure, const Use& use) {
    const auto content = certificate.extension(extension);
    if (!content) return;
    try {
        DerFields outer(*content);
        DerFields entries = take_sequence(outer);
        while (!entries.empty()) {
            DerFields entry = take_sequence(entries);
            // Taking the identifier moves `entry` on, so `use` gets only what follows it and may
            // leave that unread.
            const std::string id = take_oid(entry);
            use(id, entry);
        }
    } catch (const morvel::DerError&) {
        // Replaces the detailed message, also for errors thrown inside `use`, such as a type list
        // that names_signatures() cannot read.
        throw morvel::DerError(failure);
    }
}

// One matching type is enough, even among others, and the rest is then left unread.
bool names_signatures(DerFields& statement) {
    DerFields types = take_sequence(statement);
    while (!types.empty()) {
        if (take_oid(types) == qc_type_signature) return true;
    }
    return false;
}

}  // namespace

QcSemantics evaluate_qc_semantics(const morvel::Certificate& certificate) {
    QcSemantics found;
    // Read first, so damaged policies throw with their own message before the statements are
    // looked at.
    const std::vector<std::string> policies = read_policies(certificate);
    found.qcp_n_qscd_policy = std::ranges::find(policies, qcp_n_qscd) != policies.end();
    for_each_entry(certificate, qc_statements, "malformed qcStatements extension",
                   [&](const std::string& id, DerFields& statement) {
                       if (id == qc_compliance) found.qc_compliance = true;
                       if (id == qc_sscd) found.qc_sscd = true;
                       if (id == qc_type) found.for_signatures = names_signatures(statement);
                   });
    return found;
}

std::vector<std::string> read_policies(const morvel::Certificate& certificate) {
    std::vector<std::string> policies;
    for_each_entry(certificate, certificate_policies, "malformed certificatePolicies extension",
                   [&](const std::string& id, DerFields&) { policies.push_back(id); });
    return policies;
}

std::vector<std::string> read_extended_key_usage(const morvel::Certificate& certificate) {
    std::vector<std::string> purposes;
    const auto content = certificate.extension(extended_key_usage);
    if (!content) return purposes;
    // This list holds bare identifiers without a sequence around each, so for_each_entry() does
    // not fit; errors keep their detailed message.
    DerFields outer(*content);
    for (DerFields entries = take_sequence(outer); !entries.empty();)
        purposes.push_back(take_oid(entries));
    return purposes;
}

}  // namespace orvan::trust

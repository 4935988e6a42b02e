/*
 * Reads a signed trusted list into a snapshot of its services and finds the state a service had at
 * a given time. Reading goes from the root through providers to services and their histories, and
 * any required element that is missing, doubled or malformed throws a DamagedList. That stays
 * inside: the caller sees an AppError. The signer is established before the content is read, so
 * nothing from an unsigned list gets into a snapshot. Lookups by time rely on the states being in
 * the order in which reading leaves them.
 */
#include "trust_list.h"

#include <algorithm>
#include <stdexcept>

#include "base/app_error.h"
#include "base/numbers.h"
#include "service_extensions.h"
#include "xml_signature.h"

namespace orvan::trust {

namespace {

using morvel::UtcTime;

// Carries no text: whoever signed a list with such a fault has to mend it.
class DamagedList : public std::exception {};

// For elements that must be there exactly once. What may be missing or repeated is read with
// children_in() instead.
xmlNode* child(const xmlNode* parent, std::string_view name) {
    const auto found = children(parent, list_space, name);
    if (found.size() != 1) throw DamagedList();
    return found[0];
}

// A missing group is the same as an empty one. Of several groups only the first is read.
std::vector<xmlNode*> children_in(const xmlNode* parent, std::string_view group,
                                  std::string_view name) {
    const auto groups = children(parent, list_space, group);
    if (groups.empty()) return {};
    return children(groups[0], list_space, name);
}

// "2026-03-01T09:05:00Z", perhaps with fractions of the second. The standard allows UTC only.
UtcTime read_time(const xmlNode* node) {
    std::string text = text_in(node);
    // The length is tested first, as the positions after it would otherwise lie outside a short
    // text.
    if (text.size() < 20 || text[4] != '-' || text[7] != '-' || text[10] != 'T' ||
        text[13] != ':' || text[16] != ':' || text.back() != 'Z') {
        throw DamagedList();
    }
    // What remains is the form that the parser knows: "2026-03-01T09:05:00Z" becomes
    // "20260301090500Z".
    std::erase_if(text, [](char c) { return c == '-' || c == ':' || c == 'T'; });
    try {
        return morvel::parse_generalized_time(as_bytes(text));
    } catch (const morvel::DerError&) {
        throw DamagedList();
    }
}

std::uint64_t read_number(const xmlNode* node) {
    const auto number = parse_number<std::uint64_t>(text_in(node));
    if (!number) throw DamagedList();
    return *number;
}

Bytes read_base64(const xmlNode* node) {
    std::string text = text_in(node);
    // Long values are usually broken into lines, which the decoder needn't know about.
    std::erase_if(text, [](char c) { return c == ' ' || c == '\t' || c == '\n' || c == '\r'; });
    try {
        return base64_decode(text);
    } catch (const std::invalid_argument&) {
        throw DamagedList();
    }
}

// Serves the present state and the earlier ones alike, since both hold the same elements. Type,
// status and start are required of each.
TrustService::State read_state(const xmlNode* node) {
    return {.type = text_in(child(node, "ServiceTypeIdentifier")),
            .status = text_in(child(node, "ServiceStatus")),
            .since = read_time(child(node, "StatusStartingTime")),
            .extensions = read_service_extensions(node)};
}

TrustService read_service(const xmlNode* node) {
    const xmlNode* information = child(node, "ServiceInformation");
    TrustService service;
    // The name comes in several languages; the first is the one that every list must have.
    const auto names = children_in(information, "ServiceName", "Name");
    if (!names.empty()) service.name = text_in(names[0]);
    for (const xmlNode* id : children_in(information, "ServiceDigitalIdentity", "DigitalId")) {
        for (const xmlNode* certificate : children(id, list_space, "X509Certificate"))
            service.certificates.push_back(read_base64(certificate));
    }
    // The present state comes first and the history after it, which keeps the list's order from
    // newest to oldest.
    service.states.push_back(read_state(information));
    for (const xmlNode* earlier : children_in(node, "ServiceHistory", "ServiceHistoryInstance"))
        service.states.push_back(read_state(earlier));
    // Lists have the newest first. Of two that begin together the newer one counts, so it goes
    // last.
    std::ranges::reverse(service.states);
    // Say the list has A and B, both from 2020, and C from 2016. Reversed they are C, B, A, and a
    // stable sort keeps A behind B, so that state_at() finds A. An unstable sort could swap the
    // two.
    std::ranges::stable_sort(service.states, {}, &TrustService::State::since);
    return service;
}

TrustListSnapshot read_signed_list(const xmlNode* root) {
    const xmlNode* scheme = child(root, "SchemeInformation");
    TrustListSnapshot list;
    list.metadata.sequence_number = read_number(child(scheme, "TSLSequenceNumber"));
    list.metadata.issue_time = morvel::display_text(read_time(child(scheme, "ListIssueDateTime")));
    // A list that is closed for good has an empty one, and is over.
    const auto updates = children_in(scheme, "NextUpdate", "dateTime");
    if (!updates.empty()) list.next_update = read_time(updates[0]);
    list.metadata.next_update = morvel::display_text(list.next_update);
    for (const xmlNode* provider :
         children_in(root, "TrustServiceProviderList", "TrustServiceProvider")) {
        for (const xmlNode* service : children_in(provider, "TSPServices", "TSPService"))
            list.services.push_back(read_service(service));
    }
    return list;
}

std::string sha256_text(ByteView bytes) {
    return hex_lower(morvel::compute_digest(morvel::DigestAlgorithm::Sha256, bytes));
}

}  // namespace

// The last state that began at or before `time`. With states from 2016 and 2020, a time in 2018
// gives the first, the very start of the second gives the second, and a time in 2015 gives null.
// The pointer is into `states`.
const TrustService::State* TrustService::state_at(UtcTime time) const {
    const auto next = std::ranges::upper_bound(states, time, {}, &State::since);
    return next != states.begin() ? &*std::prev(next) : nullptr;
}

// Type and status are those of the given time, not of today. A status other than granted puts the
// service among the withdrawn. The pointers are into `services`, which has to live on.
TrustedServices lookup_trusted_services_at(std::span<const TrustService> services,
                                           std::string_view type, UtcTime time) {
    TrustedServices found;
    for (const TrustService& service : services) {
        const TrustService::State* state = service.state_at(time);
        if (state == nullptr || state->type != type) continue;
        (state->status == granted ? found.granted : found.withdrawn).push_back(&service);
    }
    return found;
}

TrustListSnapshot read_trust_list(ByteView xml, std::span<const morvel::Certificate> signers,
                                  UtcTime now) {
    // The nodes used below belong to this document, so it has to stay until the snapshot is
    // complete.
    const XmlDocument document = parse_xml(xml);
    const xmlNode* root = document ? xmlDocGetRootElement(document.get()) : nullptr;
    if (!is_element(root, list_space, "TrustServiceStatusList")) {
        throw AppError("Serbian trust list unavailable: it is damaged.");
    }
    const morvel::Certificate* signer = find_signer(document.get(), signers);
    if (signer == nullptr) {
        throw AppError("Serbian trust list unavailable: no known signer has signed it as it is.");
    }
    try {
        TrustListSnapshot list = read_signed_list(root);
        // A list is over at the very moment for which the next one was announced.
        if (now >= list.next_update) {
            throw AppError("Serbian trust list unavailable: it has expired.");
        }
        // Taken over the bytes as they came, not over the parsed document, so the same file gives
        // the same text.
        list.metadata.sha256 = sha256_text(xml);
        list.metadata.signer_fingerprint = sha256_text(signer->der());
        list.metadata.verified_at = morvel::display_text(now);
        return list;
    } catch (const DamagedList&) {
        throw AppError("Serbian trust list unavailable: it is damaged.");
    }
}

}  // namespace orvan::trust

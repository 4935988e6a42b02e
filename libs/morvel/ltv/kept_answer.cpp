/*
 * Extracts from stored CRLs and OCSP responses what they say about one certificate, judged at the
 * time that the answer itself names and not at the present. A CRL must first prove to be one that
 * would list this certificate, for absence from a list means something only then. Then the
 * ordinary checks for CRLs and responses run, with the answer's own time as the time of
 * observation. An answer that fails with an LtvError is left out, and the rest are still read.
 */
#include "kept_answer.h"

#include <openssl/x509v3.h>

#include <algorithm>
#include <memory>

#include "../core/errors.h"
#include "../core/openssl.h"
#include "crl.h"
#include "ocsp_response.h"

namespace morvel {

namespace {

using RevocationList = std::unique_ptr<X509_CRL, Release<X509_CRL_free>>;
using ListScope = std::unique_ptr<ISSUING_DIST_POINT, Release<ISSUING_DIST_POINT_free>>;
using ListPlaces = std::unique_ptr<CRL_DIST_POINTS, Release<CRL_DIST_POINTS_free>>;

const GENERAL_NAMES* full_names(const DIST_POINT_NAME* name) {
    // Type 0 is the full name; the other form, relative to the issuer, gives null. OpenSSL counts
    // a null stack as -1 entries, so the loops in share_a_name don't run and nothing matches.
    return name != nullptr && name->type == 0 ? name->name.fullname : nullptr;
}

bool share_a_name(const GENERAL_NAMES* some, const GENERAL_NAMES* others) {
    for (int i = 0; i < sk_GENERAL_NAME_num(some); ++i) {
        for (int j = 0; j < sk_GENERAL_NAME_num(others); ++j) {
            if (GENERAL_NAME_cmp(sk_GENERAL_NAME_value(some, i),
                                 sk_GENERAL_NAME_value(others, j)) == 0) {
                return true;
            }
        }
    }
    return false;
}

bool is_published_at(const Certificate& certificate, const GENERAL_NAMES* names) {
    const ListPlaces places(static_cast<CRL_DIST_POINTS*>(
        X509_get_ext_d2i(certificate.x509(), NID_crl_distribution_points, nullptr, nullptr)));
    // A certificate without distribution points gives a null stack, so the loop is skipped and the
    // answer is no.
    for (int i = 0; i < sk_DIST_POINT_num(places.get()); ++i) {
        if (share_a_name(full_names(sk_DIST_POINT_value(places.get(), i)->distpoint), names))
            return true;
    }
    return false;
}

// Issuers may keep several lists, say one for authorities and one for people, or only list what is
// new. A certificate that is missing in the wrong one is not a good one.
bool covers(ByteView der, const Certificate& certificate) {
    // d2i_X509_CRL moves the pointer that it is given, so it gets a copy.
    const unsigned char* data = der.data();
    const RevocationList list(d2i_X509_CRL(nullptr, &data, static_cast<long>(der.size())));
    if (!list) return false;
    for (int i = 0; i < X509_CRL_get_ext_count(list.get()); ++i) {
        X509_EXTENSION* extension = X509_CRL_get_ext(list.get(), i);
        // A critical extension that isn't understood forbids the use of the list. This also rules
        // out delta lists, whose indicator is critical.
        if (X509_EXTENSION_get_critical(extension) &&
            OBJ_obj2nid(X509_EXTENSION_get_object(extension)) != NID_issuing_distribution_point) {
            return false;
        }
    }
    // Presence is tested apart from decoding, as X509_CRL_get_ext_d2i returns null for a broken
    // extension too. An absent one means a list without limits; a broken one must not pass for
    // that.
    if (X509_CRL_get_ext_by_NID(list.get(), NID_issuing_distribution_point, -1) < 0) return true;
    const ListScope scope(static_cast<ISSUING_DIST_POINT*>(
        X509_CRL_get_ext_d2i(list.get(), NID_issuing_distribution_point, nullptr, nullptr)));
    if (!scope || scope->indirectCRL > 0 || scope->onlyattr > 0 || scope->onlysomereasons) {
        return false;
    }
    const bool is_authority = X509_check_ca(certificate.x509()) > 0;
    // A list for users says nothing about an authority, nor one for authorities about a user.
    if (is_authority ? scope->onlyuser > 0 : scope->onlyCA > 0) return false;
    return scope->distpoint == nullptr ||
           is_published_at(certificate, full_names(scope->distpoint));
}

KeptAnswer read_kept_response(ByteView der, const Certificate& certificate,
                              const Certificate& issuer, UtcTime latest) {
    const BasicOcspResponse response = parse_ocsp_response(der);
    KeptAnswer answer;
    // All, as one response could speak of two issuers' certificates with the same number.
    answer.first = UtcTime::max();
    // Starts at the production time, so `last` is the latest time named. With matching updates at
    // 10:00 and 11:00 and production at 11:05, `first` is 10:00 and `last` 11:05.
    answer.last = response.produced_at;
    for (const SingleResponse& single : response.responses) {
        if (!serials_equal(single.serial, certificate.serial())) continue;
        answer.first = std::min(answer.first, single.this_update);
        answer.last = std::max(answer.last, single.this_update);
        answer.next_update = single.next_update;
    }
    // Still at its starting value, so no serial number matched.
    if (answer.first == UtcTime::max()) {
        throw ocsp_error("the response is about other certificates");
    }
    answer.responder = find_responder(response, issuer);
    // `answer.last` stands in for the present, or a response kept for years would be judged by
    // today's date.
    answer.status = validate_ocsp_response(der, certificate.serial(), issuer, std::nullopt, latest,
                                           answer.last);
    return answer;
}

KeptAnswer read_kept_list(ByteView der, const Certificate& certificate, const Certificate& issuer,
                          UtcTime latest) {
    if (!covers(der, certificate)) {
        throw LtvError(LtvError::Kind::Crl, "the list is about other certificates");
    }
    const ParsedCrl list = parse_crl(der);
    // With thisUpdate as the time of observation, a list long past its nextUpdate still counts.
    // `latest` is the validation time, so an entry revoked after it doesn't count.
    return {.status = check_crl(der, certificate, issuer, latest, list.this_update),
            .first = list.this_update,
            .last = list.this_update,
            .next_update = list.next_update,
            .responder = std::nullopt};
}

}  // namespace

std::vector<KeptAnswer> find_kept_answers(const DssData& kept, const Certificate& certificate,
                                          const Certificate& issuer, UtcTime latest) {
    std::vector<KeptAnswer> answers;
    const auto read_each = [&](const std::vector<Bytes>& found, const auto& read) {
        for (const Bytes& der : found) {
            try {
                answers.push_back(read(der, certificate, issuer, latest));
            } catch (const LtvError&) {
                // Another issuer's, or none that proves anything.
            }
        }
    };
    // Lists go first, and their answers stand first in the result. A caller that takes the first
    // good one thus prefers an answer without a responder that would need checking itself.
    read_each(kept.crls, read_kept_list);
    read_each(kept.ocsp_responses, read_kept_response);
    return answers;
}

}  // namespace morvel

#include "kept_revocation.h"

#include <openssl/x509v3.h>

#include <algorithm>
#include <memory>

#include "morvel/core/errors.h"
#include "morvel/core/openssl.h"
#include "morvel/ltv/crl.h"
#include "morvel/ltv/ocsp_response.h"

namespace orvan::trust {

namespace {

using morvel::Certificate;
using morvel::RevocationStatus;
using morvel::UtcTime;
using Kind = RevocationStatus::Kind;

// A signature may be made with answers that were fetched just before it. An older one says nothing,
// even if the next was not due yet: the key may have been stolen, and reported, in between.
constexpr std::chrono::minutes longest_preparation(15);

using RevocationList = std::unique_ptr<X509_CRL, morvel::Release<X509_CRL_free>>;
using ListScope = std::unique_ptr<ISSUING_DIST_POINT, morvel::Release<ISSUING_DIST_POINT_free>>;
using ListPlaces = std::unique_ptr<CRL_DIST_POINTS, morvel::Release<CRL_DIST_POINTS_free>>;

const GENERAL_NAMES* full_names(const DIST_POINT_NAME* name) {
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
    for (int i = 0; i < sk_DIST_POINT_num(places.get()); ++i) {
        if (share_a_name(full_names(sk_DIST_POINT_value(places.get(), i)->distpoint), names))
            return true;
    }
    return false;
}

// Issuers may keep several lists, say one for authorities and one for people, or only list what is
// new. A certificate that is missing in the wrong one is not a good one.
bool covers(const Bytes& der, const Certificate& certificate) {
    const unsigned char* data = der.data();
    const RevocationList list(d2i_X509_CRL(nullptr, &data, static_cast<long>(der.size())));
    if (!list) return false;
    for (int i = 0; i < X509_CRL_get_ext_count(list.get()); ++i) {
        X509_EXTENSION* extension = X509_CRL_get_ext(list.get(), i);
        if (X509_EXTENSION_get_critical(extension) &&
            OBJ_obj2nid(X509_EXTENSION_get_object(extension)) != NID_issuing_distribution_point) {
            return false;
        }
    }
    if (X509_CRL_get_ext_by_NID(list.get(), NID_issuing_distribution_point, -1) < 0) return true;
    const ListScope scope(static_cast<ISSUING_DIST_POINT*>(
        X509_CRL_get_ext_d2i(list.get(), NID_issuing_distribution_point, nullptr, nullptr)));
    if (!scope || scope->indirectCRL > 0 || scope->onlyattr > 0 || scope->onlysomereasons) {
        return false;
    }
    const bool is_authority = X509_check_ca(certificate.x509()) > 0;
    if (is_authority ? scope->onlyuser > 0 : scope->onlyCA > 0) return false;
    return scope->distpoint == nullptr ||
           is_published_at(certificate, full_names(scope->distpoint));
}

class KeptAnswers {
  public:
    KeptAnswers(const Certificate& certificate, const Certificate& issuer, UtcTime time,
                UtcTime latest, UtcTime now)
        : certificate_(certificate), issuer_(issuer), time_(time), latest_(latest), now_(now) {}

    void add_response(const Bytes& der) {
        const morvel::BasicOcspResponse response = morvel::parse_ocsp_response(der);
        // All, as one response could speak of two issuers' certificates with the same number.
        UtcTime first = UtcTime::max(), last = response.produced_at;
        for (const morvel::SingleResponse& single : response.responses) {
            if (!morvel::serials_equal(single.serial, certificate_.serial())) continue;
            first = std::min(first, single.this_update);
            last = std::max(last, single.this_update);
        }
        if (first == UtcTime::max() || last > now_) return;
        add(validate_ocsp_response(der, certificate_.serial(), issuer_, std::nullopt, latest_,
                                   last),
            first, last);
    }

    void add_list(const Bytes& der) {
        const UtcTime issued = morvel::parse_crl(der).this_update;
        if (issued > now_ || !covers(der, certificate_)) return;
        add(check_crl(der, certificate_, issuer_, latest_, issued), issued, issued);
    }

    const RevocationStatus& status() const { return status_; }

  private:
    void add(const RevocationStatus& answer, UtcTime first, UtcTime last) {
        const bool fits = first > time_ - longest_preparation && last <= certificate_.not_after();
        const bool counts = answer.kind == Kind::Revoked || (answer.kind == Kind::Valid && fits);
        if (counts) status_ = merge_revocation_answers(status_, answer);
    }

    const Certificate& certificate_;
    const Certificate& issuer_;
    UtcTime time_, latest_, now_;
    RevocationStatus status_ = RevocationStatus::unknown("the document has no answer that fits");
};

}  // namespace

RevocationStatus judge_kept_answers(const morvel::DssData& kept, const Certificate& certificate,
                                    const Certificate& issuer, UtcTime time, UtcTime latest,
                                    UtcTime now) {
    KeptAnswers answers(certificate, issuer, time, latest, now);
    const auto add_each = [&](const std::vector<Bytes>& found, const auto& add) {
        for (const Bytes& der : found) {
            try {
                (answers.*add)(der);
            } catch (const morvel::LtvError&) {
                // Another issuer's, or none that proves anything.
            }
        }
    };
    add_each(kept.ocsp_responses, &KeptAnswers::add_response);
    add_each(kept.crls, &KeptAnswers::add_list);
    return answers.status();
}

}  // namespace orvan::trust

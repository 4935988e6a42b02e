/*
 * Asks the issuers along a certificate path whether they have revoked its certificates, and
 * condenses what they say into one status, one window of time and the signed bytes to keep. For
 * each pair of certificate and issuer a Question tries OCSP, then a CRL, then the answers kept
 * from earlier, and stops at the first source that knows. An LtvError while asking becomes an
 * unknown status, so that the next source gets its turn. Time-stamp authorities go through the
 * same search, but with no limit on how late a revocation may be.
 */
#include "revocation_evidence.h"

#include <algorithm>

#include "kept_revocation.h"
#include "morvel/core/errors.h"
#include "morvel/ltv/crl.h"
#include "morvel/ltv/ocsp_response.h"

namespace orvan::trust {

namespace {

using morvel::Certificate;
using morvel::RevocationStatus;
using morvel::UtcTime;
using Kind = RevocationStatus::Kind;

// An answer that doesn't say when the next one comes is good for this long.
constexpr std::chrono::minutes shortest_validity(15);

// Without `der` there are no bytes to hand on: nothing was found, or the status rests on kept
// answers.
struct Answer {
    RevocationStatus status;
    UtcTime from{}, until{};
    Bytes der = {};
};

// Has to run after the status is set, since it overwrites the status of a stale answer. An answer
// from 10:00 that names no next one is good until 10:15, and at 10:15 sharp it is already unknown.
void set_times(Answer& answer, UtcTime this_update, std::optional<UtcTime> next_update,
               UtcTime now) {
    answer.from = this_update;
    answer.until = next_update.value_or(this_update + shortest_validity);
    if (now >= answer.until) answer.status = RevocationStatus::unknown("the answer is out of date");
}

struct Question {
    const Certificate& certificate;
    const Certificate& issuer;
    UtcTime time;
    UtcTime latest;  // up to which a revocation counts
    const RevocationSources& sources;

    Answer ask_ocsp() const {
        Answer answer;
        answer.der = fetch_ocsp_response(sources.ocsp, certificate, issuer);
        // Read after the fetch, so that the time spent waiting counts against the answer's
        // validity.
        const UtcTime now = sources.clock();
        answer.status = validate_ocsp_response(answer.der, certificate.serial(), issuer,
                                               std::nullopt, latest, now);
        // A response may speak of several certificates.
        for (const morvel::SingleResponse& single :
             morvel::parse_ocsp_response(answer.der).responses) {
            if (!morvel::serials_equal(single.serial, certificate.serial())) continue;
            set_times(answer, single.this_update, single.next_update, now);
            break;
        }
        return answer;
    }

    Answer ask_crl() const {
        const std::optional<Bytes> crl = fetch_crl(sources.crl, certificate);
        if (!crl) return {.status = RevocationStatus::unknown("no CRLs could be fetched")};
        const UtcTime now = sources.clock();
        Answer answer{.status = check_crl(*crl, certificate, issuer, latest, now), .der = *crl};
        const morvel::ParsedCrl parsed = morvel::parse_crl(*crl);
        set_times(answer, parsed.this_update, parsed.next_update, now);
        return answer;
    }

    // Issuers may forget about certificates that have expired, revoked ones among them.
    bool is_too_late() const { return sources.clock() > certificate.not_after(); }

    Answer find() const;
};

template <typename Ask>
Answer answer_or_unknown(const Ask& ask) {
    try {
        return ask();
    } catch (const morvel::LtvError& error) {
        return {.status = RevocationStatus::unknown(error.what())};
    }
}

// A revoked answer ends the search just as a valid one does; only an unknown one leads on. For an
// expired certificate the issuers aren't asked at all, and the kept answers decide alone.
Answer Question::find() const {
    if (!is_too_late()) {
        Answer answer = answer_or_unknown([&] { return ask_ocsp(); });
        if (answer.status.kind == Kind::Unknown) {
            answer = answer_or_unknown([&] { return ask_crl(); });
        }
        if (answer.status.kind != Kind::Unknown) return answer;
    }
    return {.status = judge_kept_answers(sources.kept, certificate, issuer, time, latest,
                                         sources.clock())};
}

bool is_harmless(morvel::CrlReason reason) {
    // RFC 3161, 4. "Unspecified" also stands for a reason that wasn't given, which is not harmless.
    using enum morvel::CrlReason;
    return reason == AffiliationChanged || reason == Superseded || reason == CessationOfOperation;
}

}  // namespace

RevocationEvidence gather_revocation_evidence(const std::vector<Certificate>& path, UtcTime time,
                                              const RevocationSources& sources) {
    RevocationEvidence evidence;
    evidence.valid_until = UtcTime::max();
    // Written as a sum because `size() - 1` would wrap around for an empty path.
    for (std::size_t i = 0; i + 1 < path.size(); ++i) {
        Answer answer = Question{path[i], path[i + 1], time, time, sources}.find();

        // The signer's own answer speaks for the path, unless another one is worse.
        if (i == 0 || answer.status.kind != Kind::Valid) evidence.status = answer.status;
        // The walk ends at the first certificate that isn't known to be valid. The answers
        // collected before it stay in the evidence.
        if (answer.status.kind != Kind::Valid) return evidence;
        if (answer.der.empty()) continue;
        // The window is what all fetched answers have in common: 10:00 to 12:00 and 9:00 to 11:00
        // give 10:00 to 11:00. Kept answers have been skipped above and don't narrow it.
        evidence.valid_from = std::max(evidence.valid_from, answer.from);
        evidence.valid_until = std::min(evidence.valid_until, answer.until);
        if (answer.status.source == morvel::RevocationSource::Ocsp) {
            add_dss_ocsp_response(evidence.answers, std::move(answer.der));
        } else {
            add_dss_crl(evidence.answers, std::move(answer.der));
        }
    }
    return evidence;
}

RevocationStatus check_authority_revocation(const Certificate& authority, const Certificate& issuer,
                                            UtcTime time, const RevocationSources& sources) {
    // What was said long ago doesn't tell whether the key was lost since, so it has to be recent.
    const UtcTime now = sources.clock();
    // The question is put for now instead of `time`, and without a latest moment, so that
    // revocations after the time-stamp are found at all.
    const RevocationStatus status =
        Question{authority, issuer, now, UtcTime::max(), sources}.find().status;
    // With a time-stamp of May, a certificate superseded in June still vouches for it, while one
    // revoked in June for any other reason doesn't. A revocation at exactly `time` counts whatever
    // its reason.
    if (status.kind == Kind::Revoked && status.time > time && is_harmless(status.reason)) {
        return RevocationStatus::valid(status.source, now);
    }
    return status;
}

}  // namespace orvan::trust

#include "kept_revocation.h"

#include "morvel/ltv/kept_answer.h"

namespace orvan::trust {

namespace {

using morvel::Certificate;
using morvel::RevocationStatus;
using morvel::UtcTime;
using Kind = RevocationStatus::Kind;

// A signature may be made with answers that were fetched just before it. An older one says nothing,
// even if the next was not due yet: the key may have been stolen, and reported, in between.
constexpr std::chrono::minutes longest_preparation(15);

}  // namespace

RevocationStatus judge_kept_answers(const morvel::DssData& kept, const Certificate& certificate,
                                    const Certificate& issuer, UtcTime time, UtcTime latest,
                                    UtcTime now) {
    auto status = RevocationStatus::unknown("the document has no answer that fits");
    for (const morvel::KeptAnswer& answer :
         morvel::find_kept_answers(kept, certificate, issuer, latest)) {
        if (answer.last > now) continue;
        const bool fits =
            answer.first > time - longest_preparation && answer.last <= certificate.not_after();
        const Kind kind = answer.status.kind;
        if (kind == Kind::Revoked || (kind == Kind::Valid && fits))
            status = merge_revocation_answers(status, answer.status);
    }
    return status;
}

}  // namespace orvan::trust

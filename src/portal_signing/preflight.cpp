/*
 * Runs the checks that decide whether a document may be signed with a certificate for the chosen
 * profile, and prepares the later signing when they allow it. The basic checks run for each
 * profile; the others than Standard add PortalChecks, which gathers the evidence for the signature
 * while it judges. The results land in one list, and its aggregate decides whether an operation is
 * handed out. A null trusted list is passed along as a null pointer, and the judgements that need
 * it answer without it.
 */
#include "preflight.h"

#include <algorithm>

#include "base/app_error.h"
#include "certificate_assessment.h"
#include "morvel/core/errors.h"
#include "morvel/ltv/certificate_role.h"
#include "morvel/ltv/issuer_chain.h"
#include "trust/timestamp_server.h"

namespace orvan::portal_signing {

namespace {

using morvel::Certificate;
using morvel::UtcTime;
using Stage = PreflightCheck::Stage;
using Status = PreflightCheck::Status;

// One certificate that cannot be parsed, wherever it stands in the chain, refuses the whole
// request. An empty list passes here and gives an empty chain.
std::vector<Certificate> read_chain(const PreflightFacts& facts) {
    try {
        std::vector<Certificate> chain;
        for (const Bytes& der : facts.certificate_chain)
            chain.push_back(Certificate::parse(der));
        return chain;
    } catch (const morvel::DerError&) {
        throw AppError("The selected signing certificate is malformed.");
    }
}

// Turns the exception into an answer, so that a certificate for another use becomes a failed check
// in the report instead of ending the preflight.
bool is_meant_for_signing(const Certificate& certificate) {
    try {
        morvel::check_signing_usage(certificate);
        return true;
    } catch (const morvel::LtvError&) {
        return false;
    }
}

PreflightCheck check(const char* code, Stage stage, Status status) {
    PreflightCheck result{.code = code, .stage = stage, .status = status};
    // Only results that a person may have to act on get a remedy: a failed "document.pages"
    // carries "signing.remedy.document.pages", while Pass and NotApplicable leave the key unset.
    if (status == Status::Fail || status == Status::Indeterminate) {
        result.remediation_key = "signing.remedy." + result.code;
    }
    return result;
}

// The overload for plain yes or no. Status is a scoped enum and does not convert to bool, so the
// type of the last argument alone picks between the two.
PreflightCheck check(const char* code, Stage stage, bool passed) {
    return check(code, stage, passed ? Status::Pass : Status::Fail);
}

// The portals want documents whose text can be read; others may sign what they like.
PreflightCheck check_text(const PreflightRequest& request, const PreflightFacts& facts) {
    constexpr const char* code = "document.text";
    if (request.profile == SigningProfile::Standard) {
        return check(code, Stage::Document, Status::NotApplicable);
    }
    PreflightCheck result = check(
        code, Stage::Document, facts.character_count > 0 || request.digitized_original_attestation);
    // The basis changes only when the attestation decided the matter. With 0 characters and an
    // attestation the check passes as UserAttestation; with 40 characters it passes as Automated,
    // whatever was attested.
    if (facts.character_count == 0 && request.digitized_original_attestation) {
        result.basis = PreflightCheck::Basis::UserAttestation;
    }
    return result;
}

// Time-stamps that a portal would not accept can't be undone by another signature.
Status judge_signatures(const PreflightFacts& facts, const trust::TrustListSnapshot* list) {
    // The order lets the list be missing where it isn't needed: a document that takes no signature
    // fails and one without time-stamps passes, both without a list. Only existing time-stamps
    // make a null list Indeterminate.
    if (!facts.takes_signature) return Status::Fail;
    if (facts.timestamps.empty()) return Status::Pass;
    if (list == nullptr) return Status::Indeterminate;
    // A single time-stamp without a matching service fails the document. Each is matched at its
    // own time, not at the present one.
    const bool are_all_listed =
        std::ranges::all_of(facts.timestamps, [&](const DocumentTimestamp& timestamp) {
            return trust::match_timestamp_service(*list, timestamp.authority, timestamp.time) !=
                   nullptr;
        });
    return are_all_listed ? Status::Pass : Status::Fail;
}

bool is_placed_for_portal(const PreflightRequest& request, const PreflightFacts& facts) {
    // Pages count from 0, so in a document of 3 pages page 2 is accepted and page 3 is not.
    // Without a rectangle there is no placement, which fails for a portal.
    if (!request.rect || request.rect->page >= facts.page_count) return false;
    return request.profile != SigningProfile::Ceop || request.rect->page == 0;
}

std::vector<PreflightCheck> check_basics(const PreflightRequest& request,
                                         const PreflightFacts& facts,
                                         const Certificate& certificate, UtcTime now,
                                         const trust::TrustListSnapshot* list) {
    // Standard looks only at whether the document takes another signature; older time-stamps are
    // judged for portals alone.
    const bool is_for_portal = request.profile != SigningProfile::Standard;
    return {
        check("document.pages", Stage::Document, facts.page_count > 0),
        check_text(request, facts),
        is_for_portal ? check("document.signatures", Stage::Document, judge_signatures(facts, list))
                      : check("document.signatures", Stage::Document, facts.takes_signature),
        check("certificate.validity", Stage::Certificate,
              now >= certificate.not_before() && now <= certificate.not_after() &&
                  is_meant_for_signing(certificate)),
    };
}

// What only portals ask for, with the evidence by which it was found.
class PortalChecks {
  public:
    PortalChecks(const PreflightRequest& request, const PreflightFacts& facts,
                 const trust::TrustListSnapshot* list, const trust::RevocationSources& sources)
        : request_(request), facts_(facts), list_(list), sources_(sources) {}

    // Takes the chain by value because check_certificate may replace it with a fetched one. The
    // calls also fix the order in which the checks appear in the report.
    void run(std::vector<Certificate> chain, UtcTime now) {
        check_certificate(std::move(chain), now);
        add("certificate.qscdOperation", Stage::Certificate, facts_.is_hardware_key);
        add("signature.placement", Stage::Signature, is_placed_for_portal(request_, facts_));
        add("signature.timestampService", Stage::Signature, judge_timestamp_server());
    }

    std::vector<PreflightCheck> checks;
    PreparedEvidence evidence;

  private:
    template <typename Result>
    void add(const char* code, Stage stage, Result result) {
        checks.push_back(check(code, stage, result));
    }

    void check_certificate(std::vector<Certificate> chain, UtcTime now) {
        CertificateAssessment assessment;
        if (list_ != nullptr) {
            // Many files have no certificate but the signer's.
            if (chain.size() == 1) {
                // Fetching happens only with a list at hand, since the chain is of no use to the
                // other branch. The result must again begin with the signer's certificate, because
                // chain[0] is assessed next.
                chain = morvel::fetch_issuer_chain({.http_client = sources_.ocsp.http_client},
                                                   chain[0]);
            }
            assessment = assess_certificate(chain[0], chain, *list_, now, sources_);
        } else {
            // Without a list only this judgement is made, from the certificate itself; the other
            // fields of the assessment keep their initial values.
            assessment.qc_semantics = trust::judge_qc_semantics(chain[0]);
        }
        add("certificate.qcSemantics", Stage::Certificate, assessment.qc_semantics);
        add("certificate.tslService", Stage::Certificate, assessment.tsl_service);
        add("certificate.chain", Stage::Certificate, assessment.chain);
        add("certificate.revocation", Stage::Certificate, assessment.revocation);
        keep(assessment);
    }

    void keep(CertificateAssessment& assessment) {
        // This assignment replaces the whole of dss, so it has to come before the loop that adds
        // the certificates of the path to it.
        evidence.dss = std::move(assessment.evidence.answers);
        for (const Certificate& certificate : assessment.issuer.path) {
            evidence.certificate_path.push_back(certificate.der());
            add_dss_certificate(evidence.dss, certificate.der());
        }
        evidence.valid_from = assessment.evidence.valid_from;
        evidence.valid_until = assessment.evidence.valid_until;
    }

    Status judge_timestamp_server() {
        // The cheap answers come first. A missing address fails even without a list, and without a
        // list no trial request is sent, since its token could not be matched.
        if (!request_.timestamp) return Status::NotApplicable;
        const auto url = trust::resolve_tsa_url(facts_.certificate_chain[0], request_.tsa_url);
        if (!url) return Status::Fail;
        if (list_ == nullptr) return Status::Indeterminate;
        return try_timestamp_server(*url);
    }

    // Which service stands behind a server shows only in what it signs.
    Status try_timestamp_server(const std::string& url) {
        const morvel::TsaClient client = trust::strict_tsa_client(url);
        const ByteView trial = as_bytes("trial");
        try {
            // The server is asked for a real token over the digest of a fixed text, so nothing of
            // the user's document is sent in the trial.
            const Bytes token = morvel::request_timestamp(
                client, morvel::compute_digest(client.hash_algorithm, trial));
            const auto found =
                trust::find_qualified_timestamp(*list_, token, trial, sources_.clock());
            if (!found) return Status::Fail;
            const Status revocation = status_of(trust::check_timestamp_authority(
                *found->service, found->authority, found->time, sources_));
            // The server is recorded only when its authority passes the revocation check. An
            // Indeterminate answer goes into the report but leaves timestamp_server empty.
            if (revocation == Status::Pass) {
                evidence.timestamp_server = {url, trust::identity_of(*found->service)};
            }
            return revocation;
        } catch (const morvel::TspError&) {
            return Status::Fail;
        }
    }

    const PreflightRequest& request_;
    const PreflightFacts& facts_;
    const trust::TrustListSnapshot* list_;
    const trust::RevocationSources& sources_;
};

}  // namespace

Preflight run_portal_preflight(const PreflightRequest& request, const PreflightFacts& facts,
                               std::shared_ptr<const trust::TrustListSnapshot> trust_list,
                               const trust::RevocationSources& sources) {
    const std::vector<Certificate> chain = read_chain(facts);
    const UtcTime now = sources.clock();
    PreparedSigningOperation operation;
    PreflightReport& report = operation.report;
    report.profile = request.profile;
    report.document_revision = document_revision(*facts.document);
    // at(0) throws for an empty chain, so the later uses of element 0, also those in PortalChecks,
    // can rely on its being there.
    report.checks = check_basics(request, facts, chain.at(0), now, trust_list.get());
    operation.valid_until = chain[0].not_after();
    if (request.profile != SigningProfile::Standard) {
        PortalChecks portal(request, facts, trust_list.get(), sources);
        portal.run(chain, now);
        std::ranges::move(portal.checks, std::back_inserter(report.checks));
        operation.evidence = std::move(portal.evidence);
        if (trust_list) {
            report.trust_list = trust_list->metadata;
            // The earlier end wins: a certificate that ends in March 2028 with a list due for an
            // update in September 2026 gives an operation that ends in September 2026.
            operation.valid_until = std::min(operation.valid_until, trust_list->next_update);
        }
        // Moved only after the last use of trust_list; the operation now shares in keeping the
        // snapshot alive.
        operation.trust_list = std::move(trust_list);
    }
    // The answers that the evidence consists of have come since the beginning.
    operation.checked_at = sources.clock();
    report.checked_at = morvel::display_text(operation.checked_at);
    report.aggregate_status = aggregate_status(report.checks);
    // Blocked and Indeterminate both end here with the report alone, so there is nothing that a
    // signing could claim.
    if (report.aggregate_status != PreflightReport::Status::Ready) return {report, std::nullopt};

    operation.document_id = request.document_id;
    operation.certificate_id = request.certificate_id;
    operation.intent = intent_of(request, request.rect.has_value(), *facts.document,
                                 facts.certificate_chain.at(0));
    // report refers into operation. The braces evaluate from left to right, so the report is
    // copied before the operation is moved away.
    return {report, std::move(operation)};
}

}  // namespace orvan::portal_signing

#include "verify_document.h"

#include <algorithm>
#include <atomic>
#include <exception>
#include <thread>

#include "../changes/revisions.h"
#include "../core/errors.h"

namespace morvel {

namespace {

// Calls work(i) for every i below count, on as many threads as the machine has.
template <typename Work>
void in_parallel(std::size_t count, const Work& work) {
    std::atomic<std::size_t> next = 0;
    std::atomic<bool> failed = false;
    std::exception_ptr failure;
    const auto run = [&] {
        try {
            for (std::size_t i; (i = next++) < count;)
                work(i);
        } catch (...) {
            if (!failed.exchange(true)) failure = std::current_exception();
        }
    };
    {
        const std::size_t limit = std::max(1u, std::thread::hardware_concurrency());
        std::vector<std::jthread> helpers;
        for (std::size_t i = 1; i < std::min(count, limit); ++i)
            helpers.emplace_back(run);
        run();
    }
    if (failure) std::rethrow_exception(failure);
}

// Every signature has the file digested anew: a small one could name itself ten thousand times.
void refuse_endless_work(const std::vector<ExtractedSignature>& signatures, std::size_t file_size) {
    constexpr std::uint64_t largest_total = std::uint64_t{32} << 30;
    if (signatures.size() > 1 && file_size > largest_total / signatures.size()) {
        throw VerifyError(
            VerifyError::Kind::CmsVerification,
            std::to_string(signatures.size()) + " signatures are too many for a file of this size");
    }
}

SignatureEnd::Standing standing_of(SignatureStatus status) {
    using Standing = SignatureEnd::Standing;
    switch (status) {
        case SignatureStatus::Valid:
        case SignatureStatus::ValidUntrusted:
            return Standing::Sound;
        case SignatureStatus::Indeterminate:
            return Standing::Open;
        default:
            return Standing::Worthless;
    }
}

std::optional<RevisionAnalysis> analyze_later_changes(
    const orvan::SharedBytes& pdf, const std::optional<orvan::pdfobj::Password>& password,
    const std::vector<ExtractedSignature>& extracted,
    const std::vector<SignatureVerification>& signatures) {
    std::vector<SignatureEnd> ends;
    for (std::size_t i = 0; i < signatures.size(); ++i) {
        ends.push_back({end_of(extracted[i].byte_range),
                        extracted[i].subfilter_kind == SubFilterKind::EtsiRfc3161,
                        standing_of(signatures[i].status), extracted[i].field});
    }
    try {
        return analyze_revisions(pdf, ends, password);
    } catch (const CoreError&) {
        return std::nullopt;  // every signature reports that its later changes are unknown
    }
}

void judge_later_changes(const std::optional<RevisionAnalysis>& analysis, bool is_last,
                         std::size_t file_size, const ChangeLimits& limits,
                         SignatureVerification& signature) {
    const std::uint64_t end = end_of(signature.byte_range);
    if (!analysis) {
        signature.modified_after_signing = !is_last || end < file_size;
        signature.findings.push_back(
            "revision analysis failed; shadow attack detection was not available");
        return;
    }
    const auto answer = [](bool yes) { return yes ? Answer::Yes : Answer::No; };
    const LaterChanges changes = changes_after(*analysis, end, limits);
    signature.covers_latest_revision = answer(changes.covers_latest_revision);
    signature.suspicious_later_changes = answer(changes.suspicious);
    signature.modified_after_signing = changes.suspicious;
    if (changes.suspicious) {
        signature.findings.push_back("changed after signing: " + changes.objection);
    }
}

std::string summarize(std::size_t valid, std::size_t count) {
    const std::string total = std::to_string(count);
    if (valid == count) return "all " + total + " signatures valid and trusted";
    if (valid == 0) return "no valid signatures found (" + total + " checked)";
    return std::to_string(valid) + " of " + total + " signatures valid; " +
           std::to_string(count - valid) + " invalid/indeterminate";
}

}  // namespace

VerificationReport verify_pdf_signatures(const VerifyOptions& options,
                                         const orvan::SharedBytes& pdf,
                                         const std::optional<orvan::pdfobj::Password>& password) {
    return verify_pdf_signatures(options, pdf, list_signature_fields(pdf, password), password);
}

VerificationReport verify_pdf_signatures(const VerifyOptions& options,
                                         const orvan::SharedBytes& pdf,
                                         std::vector<SignatureFieldRecord> fields,
                                         const std::optional<orvan::pdfobj::Password>& password) {
    const std::vector<ExtractedSignature> extracted = signatures_in_order(std::move(fields));
    if (extracted.empty()) throw VerifyError(VerifyError::Kind::NoSignatures);
    refuse_endless_work(extracted, pdf->size());

    VerificationReport report;
    report.signatures.resize(extracted.size());
    in_parallel(extracted.size(), [&](std::size_t i) {
        report.signatures[i] = verify_signature(options, *pdf, extracted[i]);
    });

    const auto analysis = analyze_later_changes(pdf, password, extracted, report.signatures);
    for (std::size_t i = 0; i < extracted.size(); ++i) {
        SignatureVerification& signature = report.signatures[i];
        const bool is_last = i + 1 == extracted.size();
        judge_later_changes(analysis, is_last, pdf->size(), extracted[i].limits, signature);
        signature.summary = status_text(signature.status, signature.findings);
    }

    report.valid_count = static_cast<std::size_t>(std::ranges::count(
        report.signatures, SignatureStatus::Valid, &SignatureVerification::status));
    report.modified_after_last_signature = report.signatures.back().modified_after_signing;
    report.summary = summarize(report.valid_count, report.signatures.size());
    return report;
}

}  // namespace morvel

/*
 * Judges the signatures of a PDF together, because what one of them is worth depends on what the
 * later ones brought. Each is first verified for itself, in parallel; the verdicts then go into a
 * single analysis of the file's revisions, and a last pass in signing order adds to each signature
 * what became of the document after it. That pass can lower a sound status to Indeterminate, so
 * counting and summing up have to wait for it. One index stands for the same signature in the
 * extracted list, the report and the analysis, so none of these may be reordered on the way.
 */
#include "verify_document.h"

#include <algorithm>
#include <map>
#include <utility>

#include "../changes/field_value.h"
#include "../changes/revisions.h"
#include "../core/errors.h"
#include "base/parallel.h"

namespace morvel {

namespace {

using Verdict = LaterChanges::Verdict;

// Every signature has the file digested anew: a small one could name itself ten thousand times.
void refuse_endless_work(const std::vector<ExtractedSignature>& signatures, std::size_t file_size) {
    constexpr std::uint64_t largest_total = std::uint64_t{32} << 30;
    // Dividing avoids the overflow that multiplying could bring, and a single signature passes
    // whatever the size. With 10,000 signatures the limit of 32 GiB leaves 3,435,973 bytes for the
    // file, about 3.4 MB.
    if (signatures.size() > 1 && file_size > largest_total / signatures.size()) {
        throw VerifyError(
            VerifyError::Kind::CmsVerification,
            std::to_string(signatures.size()) + " signatures are too many for a file of this size");
    }
}

// Serves twice: it tells the revision analysis how much a signature counts, and it tells
// leave_open() and call_unsettled() whether there is a good status to lower. Missing trust does
// not matter for either, so ValidUntrusted is as sound as Valid.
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

RevisionAnalysis analyze_later_changes(const orvan::SharedBytes& pdf,
                                       const std::optional<orvan::pdfobj::Password>& password,
                                       const std::vector<ExtractedSignature>& extracted,
                                       const std::vector<SignatureVerification>& signatures) {
    std::vector<SignatureEnd> ends;
    for (std::size_t i = 0; i < signatures.size(); ++i) {
        const ByteRange& range = extracted[i].byte_range;
        // The last pair is the gap that the signature leaves out: a byte range of [0, 1000, 9000,
        // 500] gives 1000 and 9000. The entries keep the order of the signatures.
        ends.push_back({end_of(range),
                        extracted[i].subfilter_kind == SubFilterKind::EtsiRfc3161,
                        standing_of(signatures[i].status),
                        extracted[i].field,
                        {range[0] + range[1], range[2]}});
    }
    return analyze_revisions(pdf, ends, password);
}

// What nobody can tell must not read like a yes.
void leave_open(SignatureVerification& signature, const std::string& finding) {
    signature.findings.push_back(finding);
    if (signature.covers_whole_file) return;  // nothing came after it
    // Nothing but a sound status is lowered. An Invalid one stays as it is, since Indeterminate
    // would make it look better.
    if (standing_of(signature.status) == SignatureEnd::Standing::Sound) {
        signature.status = SignatureStatus::Indeterminate;
    }
}

// Anybody could change what it shows at any time, so that it says nothing that nothing came later.
void call_unsettled(SignatureVerification& signature, const std::string& finding,
                    CmsOutcome::Obstacle obstacle) {
    // Unlike leave_open() this also strikes a signature that covers the whole file, and it
    // rewrites cms_check, so that the obstacle can be told from other reasons for Indeterminate.
    signature.findings.push_back(finding);
    if (standing_of(signature.status) != SignatureEnd::Standing::Sound) return;
    signature.status = SignatureStatus::Indeterminate;
    signature.cms_check = {CmsOutcome::Kind::Indeterminate, finding, obstacle};
}

// Leaves the status alone: the signature may still hold for the bytes that it covers. The change
// shows in the flags, the findings and the end of the report's summary. It may be called several
// times for one signature, and each call adds its finding.
void call_changed(SignatureVerification& signature, const std::string& objection) {
    signature.covers_latest_revision = Answer::No;
    signature.suspicious_later_changes = Answer::Yes;
    signature.modified_after_signing = true;
    signature.findings.push_back("changed after signing: " + objection);
}

// How many signatures, which are in order, were made while the file could still be read.
std::size_t count_before_fault(const std::vector<ExtractedSignature>& signatures,
                               const orvan::SharedBytes& pdf,
                               const std::optional<orvan::pdfobj::Password>& password) {
    const auto was_sound = [&](const ExtractedSignature& signature) {
        try {
            // Reads the file as if it ended where the signature's range ends, which is the state
            // that its signer left behind. Whatever is thrown on the way counts as unreadable.
            const auto state = orvan::pdfobj::Document::open(
                pdf, {.password = password, .length = end_of(signature.byte_range)});
            extract_signature_fields_strict(state);
            state.require_readable();
            return true;
        } catch (const std::exception&) {
            return false;
        }
    };
    // A binary search, so that 1,000 signatures take about ten openings of the file instead of
    // 1,000. It relies on the signing order and on a fault staying in every later state: with five
    // signatures and a fault that came after the third, the result is 3.
    return static_cast<std::size_t>(std::ranges::partition_point(signatures, was_sound) -
                                    signatures.begin());
}

// "the field "a" on page 1"
std::string described(const LaterAddition& addition) {
    // Indexed by the value of LaterAddition::Kind, so the order here has to follow the
    // enumeration.
    constexpr const char* kinds[] = {"a comment", "the field ", "the signature "};
    std::string text = kinds[static_cast<std::size_t>(addition.kind)];
    if (addition.kind != LaterAddition::Kind::Comment) text += quoted_name(addition.field_name);
    // Pages are counted from 0 inside and from 1 in the text.
    if (addition.page) text += " on page " + std::to_string(*addition.page + 1);
    if (addition.is_unclear) text += "; other programs may show something else there";
    return text;
}

// However often it was drawn or commented on there.
void add(SignatureVerification& signature, const LaterAddition& addition) {
    std::vector<LaterAddition>& known = signature.later_additions;
    // An equal addition is dropped together with its finding, which keeps the list and the texts
    // in step.
    if (std::ranges::find(known, addition) != known.end()) return;
    signature.findings.push_back("added after signing: " + described(addition));
    known.push_back(addition);
}

// What became of the document after each of its signatures.
class Aftermath {
  public:
    // Does the costly work once for all signatures; judge() then just reads from it. The
    // signatures have to be verified before, as their statuses go into the analysis.
    Aftermath(const VerifyOptions& options, const orvan::SharedBytes& pdf,
              const std::optional<orvan::pdfobj::Password>& password,
              const std::vector<ExtractedSignature>& extracted,
              const std::vector<SignatureVerification>& signatures);

    void judge(std::size_t index, SignatureVerification& signature);

    // Why nothing is known of it, if so.
    const std::string& failure() const { return failure_; }

  private:
    void judge_pages(std::size_t index, SignatureVerification& signature) const;
    std::string field_signed_in(const RevisionInfo& revision) const;

    // A reference, so the list has to outlive this object and keep its order.
    const std::vector<ExtractedSignature>& extracted_;
    // Empty when the analysis threw. Then failure_ holds the message and changes_ and compared_
    // are empty too, so judge() must not index them.
    std::optional<RevisionAnalysis> analysis_;
    std::string failure_;
    // One entry for each extracted signature, at the same index.
    std::vector<LaterChanges> changes_;
    // Of those signatures whose later changes are allowed, by their index.
    std::map<std::size_t, std::optional<PageComparison>> compared_;
};

Aftermath::Aftermath(const VerifyOptions& options, const orvan::SharedBytes& pdf,
                     const std::optional<orvan::pdfobj::Password>& password,
                     const std::vector<ExtractedSignature>& extracted,
                     const std::vector<SignatureVerification>& signatures)
    : extracted_(extracted) {
    try {
        analysis_ = analyze_later_changes(pdf, password, extracted, signatures);
    } catch (const std::exception& error) {
        failure_ = error.what();
        return;
    }
    std::vector<std::size_t> candidates, revisions;
    Liberty liberty = Liberty::Comment;  // whoever takes it takes it from those who sign later, too
    for (std::size_t i = 0; i < extracted.size(); ++i) {
        const std::uint64_t end = end_of(extracted[i].byte_range);
        ChangeLimits limits = extracted[i].limits;
        // Keeps the smallest liberty met so far, which works because the signatures come in
        // signing order: if the first grants less than the second, the second is held to the first
        // one's limit as well.
        limits.liberty = liberty = std::min(liberty, limits.liberty);
        changes_.push_back(changes_after(*analysis_, end, limits, options.is_to_be_signed));
        const auto revision = revision_signed_at(*analysis_, end);
        const LaterChanges& changes = changes_.back();
        // A forbidden change that brought no additions is settled without looking at the pages.
        // With additions the pages are still compared, as that can tell where they are. Allowed
        // and undecided changes are compared too, provided that a revision ends where the
        // signature does.
        if (changes.verdict == Verdict::Forbidden && changes.additions.empty()) continue;
        if (!revision) continue;
        candidates.push_back(changes_.size() - 1);
        revisions.push_back(*revision);
    }
    const PageComparer comparer =
        options.comparer ? options.comparer(pdf, password) : PageComparer();
    auto compared = compare_pages(*pdf, *analysis_, revisions, comparer);
    // Both lists were filled side by side, so the result at i belongs to the signature
    // candidates[i]; that is the index under which judge_pages() looks it up.
    for (std::size_t i = 0; i < candidates.size(); ++i)
        compared_[candidates[i]] = std::move(compared[i]);
}

// Adds to one signature what came after it. Call it once for each index, since a second call would
// repeat findings.
void Aftermath::judge(std::size_t index, SignatureVerification& signature) {
    if (!analysis_) {
        // Without an analysis the bytes alone decide: anything beyond the signed range counts as a
        // modification, and whether it was harmless stays open.
        signature.modified_after_signing = !signature.covers_whole_file;
        leave_open(signature,
                   "revision analysis failed; shadow attack detection was not available");
        return;
    }
    LaterChanges& changes = changes_[index];
    const bool is_allowed = changes.verdict == Verdict::Allowed;
    // Provisional answers, which the steps below replace when they find a change or cannot tell.
    signature.covers_latest_revision = is_allowed ? Answer::Yes : Answer::No;
    signature.suspicious_later_changes = Answer::No;
    if (changes.verdict == Verdict::Forbidden) call_changed(signature, changes.objection);
    judge_pages(index, signature);
    // Reached with a verdict that is neither allowed nor forbidden. If the pages have already
    // shown a change, that firm answer stands and is not weakened to an open one.
    if (!is_allowed && !signature.modified_after_signing) {
        signature.covers_latest_revision = signature.suspicious_later_changes =
            Answer::NotDetermined;
        if (changes.verdict == Verdict::UnsignedPart) {
            call_unsettled(signature,
                           "no signature covers all that the document shows: " + changes.objection,
                           CmsOutcome::Obstacle::UnsignedPart);
        } else if (changes.verdict == Verdict::SecondReading) {
            call_unsettled(signature, changes.objection, CmsOutcome::Obstacle::SecondReading);
        } else {
            // The milder way, as this doubt is about what came later: a signature that covers the
            // whole file keeps its status.
            leave_open(signature, "what came after signing cannot be judged: " + changes.objection);
        }
    }
    // What nobody sees, or nobody has looked at.
    for (const LaterAddition& addition : changes.additions) {
        // judge_pages() has already added what it found, along with the page. An addition without
        // a page therefore matches a known one of the same kind and name on any page: the field
        // "a" reported on page 2 is not reported again without a place.
        const bool is_known =
            std::ranges::any_of(signature.later_additions, [&](const LaterAddition& known) {
                return known.kind == addition.kind && known.field_name == addition.field_name &&
                       (!addition.page || known.page == addition.page);
            });
        if (!is_known) add(signature, addition);
    }
}

// Turns the page comparison into findings, places and answers. A signature without an entry in
// compared_ is left as it is.
void Aftermath::judge_pages(std::size_t index, SignatureVerification& signature) const {
    const auto entry = compared_.find(index);
    if (entry == compared_.end()) return;
    // A comparison that did not take place is treated as one page of which none was compared, so
    // that it ends in the doubt below and does not pass for an unchanged document.
    const PageComparison compared = entry->second.value_or(PageComparison{{}, 1, 0});
    if (compared.compared_count < compared.page_count) {
        // Has to come before the harms are gone through: if one of the pages that were compared
        // did change, call_changed() replaces this doubt with a firm answer.
        signature.covers_latest_revision = signature.suspicious_later_changes =
            Answer::NotDetermined;
        leave_open(signature, compared.compared_count == 0
                                  ? "the pages could not be compared with what was signed"
                                  : "only the first " + std::to_string(compared.compared_count) +
                                        " of " + std::to_string(compared.page_count) +
                                        " pages could be compared with what was signed");
    }
    // Needs a comparison that began and stopped early, say after 40 of 100 pages, without a
    // changed page among those 40. A missing comparison or a change found does not count as lack
    // of time.
    signature.lacks_time = entry->second && compared.compared_count < compared.page_count &&
                           std::ranges::none_of(compared.harms, [](const PageHarm& page) {
                               return page.harm == Harm::Changed;
                           });
    for (const PageHarm& page : compared.harms) {
        const std::string field =
            page.revision ? field_signed_in(analysis_->revisions[*page.revision]) : "";
        // Recorded for harmless additions too, because a reader should learn of everything that
        // came later, whether or not it counts as a change.
        for (const orvan::NormRect& place : page.places)
            signature.later_places.push_back({page.page, field, place, page.is_pink});
        const std::string number = std::to_string(page.page + 1);
        for (const LaterAddition& addition : page.additions)
            add(signature, addition);
        if (page.harm != Harm::Changed) continue;
        // Without a name there is no later signature to hold responsible, so the page is called
        // different and hidden_content gets no entry.
        if (field.empty()) {
            call_changed(signature, "page " + number + " looks different");
            continue;
        }
        call_changed(signature, "what came with the signature " + quoted_name(field) +
                                    " covers or alters a part of page " + number);
        signature.hidden_content.push_back({page.page, field});
    }
}

// Gives the name of the first extracted signature whose field was signed in that revision, or an
// empty text when there is none, which the caller reads as "brought by no known signature".
std::string Aftermath::field_signed_in(const RevisionInfo& revision) const {
    const auto signature =
        std::ranges::find_if(extracted_, [&](const ExtractedSignature& candidate) {
            return std::ranges::find(revision.signed_fields, candidate.field) !=
                   revision.signed_fields.end();
        });
    return signature == extracted_.end() ? "" : signature->field_name;
}

// Expects at least one signature, which the caller ensures by throwing when there are none. With 2
// of 3 valid the text is "2 of 3 signatures valid; 1 invalid/indeterminate".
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

// Takes the fields by value because it moves the records out of them; the fault stays behind and
// is still needed further down.
VerificationReport verify_pdf_signatures(const VerifyOptions& options,
                                         const orvan::SharedBytes& pdf, SignatureFields fields,
                                         const std::optional<orvan::pdfobj::Password>& password) {
    // Has to come before the ordering and the check for an empty list, so that what it adds is
    // judged like the rest.
    add_replaced_signatures(fields.records, pdf, password);
    const std::vector<ExtractedSignature> extracted =
        signatures_in_order(std::move(fields.records));
    if (extracted.empty()) throw VerifyError(VerifyError::Kind::NoSignatures);
    refuse_endless_work(extracted, pdf->size());

    VerificationReport report;
    // Sized beforehand so that each task writes to its own element and no lock is needed; growing
    // the vector inside the tasks would move elements under the others.
    report.signatures.resize(extracted.size());
    orvan::run_parallel(extracted.size(), [&](std::size_t i, std::size_t) {
        report.signatures[i] = verify_signature(options, *pdf, extracted[i]);
    });

    // Must wait for all tasks, because it reads every status.
    Aftermath aftermath(options, pdf, password, extracted, report.signatures);
    // A fault met while listing the fields goes before a failure of the analysis. When neither is
    // there, the search for the last readable state is spared.
    const std::string fault = fields.fault ? fields.fault->what() : aftermath.failure();
    const std::size_t sound_count =
        fault.empty() ? 0 : count_before_fault(extracted, pdf, password);
    for (std::size_t i = 0; i < extracted.size(); ++i) {
        SignatureVerification& signature = report.signatures[i];
        aftermath.judge(i, signature);
        // These signatures were made while the file could still be read, so what broke it came
        // after them. With a sound_count of 3 among four signatures, the first three are called
        // changed and the fourth is not.
        if (i < sound_count && !signature.covers_whole_file) call_changed(signature, fault);
        // Written last, since the steps above can both lower the status and add findings.
        signature.summary = status_text(signature.status, signature.findings);
    }

    // Counts after judge() has had its say, and takes Valid alone: ValidUntrusted is left out, so
    // that the summary may speak of "valid and trusted".
    report.valid_count = static_cast<std::size_t>(std::ranges::count(
        report.signatures, SignatureStatus::Valid, &SignatureVerification::status));
    report.summary = summarize(report.valid_count, report.signatures.size());
    if (std::ranges::any_of(report.signatures, &SignatureVerification::modified_after_signing))
        report.summary += "; the document was changed after signing";
    return report;
}

}  // namespace morvel

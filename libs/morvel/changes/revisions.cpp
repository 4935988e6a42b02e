/*
 * Splits a PDF into the states it had at each "%%EOF", compares each with the one before, and
 * tells whether what follows a signature is allowed. analyze_revisions first gives the signatures
 * to their revisions and drops the earlier ones, as the comparison needs to know what was signed;
 * then it parses the rest in order. What it finds stays in the RevisionInfo entries, from which
 * changes_after answers for one signature and its limits without parsing again. has_trap stands
 * apart and looks at the last revision alone.
 */
#include "revisions.h"

#include <algorithm>
#include <optional>
#include <string_view>

#include "../core/errors.h"
#include "cross_reference.h"
#include "field_value.h"
#include "file_account.h"
#include "pdfobj/syntax.h"
#include "revision_objects.h"

namespace morvel {

using orvan::SharedBytes;
using orvan::pdfobj::Document;
using orvan::pdfobj::PdfError;
using Standing = SignatureEnd::Standing;
using Verdict = LaterChanges::Verdict;

namespace {

constexpr std::string_view end_marker = "%%EOF";
constexpr std::uint64_t longest_tail = 900;
// The length is given because the text begins with a zero byte, at which a plain literal would
// end.
constexpr std::string_view white_space{"\0\t\n\f\r ", 6};

// Honest files stay far below these; a small hostile one could otherwise cost hours.
constexpr std::size_t largest_revision_count = 1000;
constexpr std::size_t largest_object_count = 10'000'000;

// Every "%%EOF" ends a revision, wherever it stands. So does the end of the file when more than a
// little white space follows the last one: readers take objects that were appended without a
// marker, and those that do not find the marker near the end look for objects everywhere.
std::vector<RevisionInfo> find_revisions(std::string_view file) {
    std::vector<RevisionInfo> revisions;
    std::uint64_t end = 0;
    for (auto at = file.find(end_marker); at != file.npos; at = file.find(end_marker, end)) {
        const std::uint64_t marker_end = at + end_marker.size();
        // With "%%EOF" at 100 and one line break behind it, marker_end is 105 and end_offset 106:
        // signed bytes that end at either belong here.
        end = orvan::pdfobj::skip_white_space(file, marker_end);
        revisions.push_back({.marker_end = marker_end, .end_offset = end});
    }
    if (revisions.empty()) throw CoreError::invalid_structure("no %%EOF markers found in PDF");
    RevisionInfo& last = revisions.back();
    last.end_offset = std::min(last.end_offset, last.marker_end + longest_tail);
    if (last.end_offset < file.size()) {
        // Blanks alone can make a revision too: if the last marker ends at 1000 and blanks follow
        // up to 5000, its revision is cut at 1900 and another one ends at 5000. The push_back may
        // move the entries, so `last` must not be used after it.
        const std::uint64_t marker_end = std::max(end, file.find_last_not_of(white_space) + 1);
        revisions.push_back({.marker_end = marker_end, .end_offset = file.size()});
    }
    return revisions;
}

// The one that ends with these signed bytes.
auto find_signed(auto& revisions, std::uint64_t signed_end) {
    return std::ranges::find_if(revisions, [&](const RevisionInfo& revision) {
        return revision.marker_end <= signed_end && signed_end <= revision.end_offset;
    });
}

// Leaves out what came before the first signature.
void assign_signatures(std::vector<RevisionInfo>& revisions,
                       std::span<const SignatureEnd> signatures) {
    auto first_signed = revisions.end();
    for (const SignatureEnd& signature : signatures) {
        const auto revision = find_signed(revisions, signature.end_offset);
        // Taken before the standing is looked at, so a worthless signature still keeps its
        // revision in the list, only without marks. One that fits no revision gives end() and
        // changes nothing; if none fits, all revisions are erased.
        first_signed = std::min(first_signed, revision);
        if (revision == revisions.end()) continue;
        if (signature.standing == Standing::Worthless) continue;
        revision->is_open |= signature.standing == Standing::Open;
        (signature.is_doc_timestamp ? revision->has_doc_timestamp : revision->has_signature) = true;
        revision->signed_fields.push_back(signature.field);
        revision->unsigned_gaps.push_back(signature.gap);
    }
    revisions.erase(revisions.begin(), first_signed);
}

// A prefix of the file that does not parse as it stands, without repairs, was no state of the
// document.
std::optional<ParsedRevision> parse_revision(const SharedBytes& pdf,
                                             const std::optional<orvan::pdfobj::Password>& password,
                                             const RevisionInfo& revision) {
    // The view points into the bytes of `pdf`, which have to outlive the result.
    const std::string_view file = orvan::as_text(*pdf).substr(0, revision.marker_end);
    if (!read_file_end(file)) return std::nullopt;
    try {
        Document document = Document::open(
            pdf, {.password = password, .recover = false, .length = revision.marker_end});
        RevisionObjects stored(document);
        return ParsedRevision{file, std::move(document), std::move(stored)};
    } catch (const PdfError&) {
        return std::nullopt;
    }
}

// Compares the revision with the one before it, whose comments it has taken over.
void judge_update(const ParsedRevision& before, const ParsedRevision& after,
                  const std::string& trap, RevisionInfo& revision) {
    // Has to come before find_doubt, which takes the revived objects that this fills in. A doubt
    // that is already there stays, and a trap goes before what find_doubt would say.
    judge_changes(before, after, revision);
    before.document.require_readable();
    after.document.require_readable();
    if (revision.doubt.empty()) revision.doubt = trap;
    if (revision.doubt.empty())
        revision.doubt = find_doubt(before, after, revision.revived_objects);
}

// One after the other. Only two of them are in memory at a time.
void judge_revisions(const SharedBytes& pdf, const std::optional<orvan::pdfobj::Password>& password,
                     std::span<RevisionInfo> revisions) {
    std::optional<ParsedRevision> before;
    std::optional<std::string> trap;  // in the first revision, once it was looked for
    bool has_flaw = false;            // which may run on through later updates
    std::size_t object_count = 0;
    for (std::size_t i = 0; i < revisions.size(); ++i) {
        RevisionInfo& revision = revisions[i];
        std::optional<ParsedRevision> after = parse_revision(pdf, password, revision);
        if (before && !trap) trap = find_trap(*before);
        // Copied also when the revision cannot be read, so that those after it do not lose the
        // set.
        if (i > 0) revision.comments = revisions[i - 1].comments;
        if (before && after) {
            judge_update(*before, *after, *trap, revision);
        } else if (i > 0) {
            revision.object_to("the revision cannot be read as it stands");
        }
        // The bytes of a readable predecessor were searched already, so the search goes on at its
        // end. After an unreadable one, or once any flaw was found, it starts at 0 again. This has
        // to be worked out before `before` is replaced.
        const std::size_t begin = before && !has_flaw ? before->file.size() : 0;
        before = std::move(after);
        // With `before` empty, the next revision gets an objection too, as there is nothing to
        // compare it with.
        if (!before) continue;
        revision.unsigned_part = find_unsigned_part(*before, begin, revision.unsigned_gaps);
        revision.second_reading = find_second_reading(*before, begin);
        has_flaw |= !revision.unsigned_part.empty() || !revision.second_reading.empty();
        object_count += before->stored.all().size();
        // The sum runs over all revisions, as each is parsed anew: 200 of them with 50,000 objects
        // each just pass, and one more throws.
        if (object_count > largest_object_count)
            throw CoreError::invalid_structure("too many revisions");
    }
}

// To what is known to have come with this revision.
std::string objection_to(const RevisionInfo& later, const RevisionInfo& own,
                         const ChangeLimits& limits, bool is_signed_later) {
    for (const Deed& deed : later.deeds) {
        const bool is_free = deed.liberty != Liberty::None && limits.liberty >= deed.liberty;
        // A signature in the same or a later revision can stand in for a missing liberty, but not
        // for comments.
        const bool is_vouched_for =
            deed.liberty != Liberty::Comment && (later.has_signature || is_signed_later);
        if (!is_free && !is_vouched_for) return deed.what;
        // Even a free deed may not touch a comment that was known in the signed revision.
        if (own.comments.contains(deed.comment)) return deed.what;
        if (deed.field && limits.locks_field(*deed.field))
            return deed.what + " though it was locked";
    }
    // A further signature counts as a change even without deeds; a document timestamp alone does
    // not, as it leaves has_signature unset.
    if (limits.no_changes && (later.has_signature || !later.deeds.empty()))
        return "the document was certified against all changes";
    return {};
}

}  // namespace

RevisionAnalysis analyze_revisions(const SharedBytes& pdf, std::span<const SignatureEnd> signatures,
                                   const std::optional<orvan::pdfobj::Password>& password) {
    std::vector<RevisionInfo> revisions = find_revisions(orvan::as_text(*pdf));
    assign_signatures(revisions, signatures);
    if (revisions.size() > largest_revision_count)
        throw CoreError::invalid_structure("too many revisions");
    try {
        judge_revisions(pdf, password, revisions);
    } catch (const PdfError& error) {
        throw CoreError::object_library(error.what());
    }
    return {std::move(revisions), pdf->size()};
}

bool has_trap(const SharedBytes& pdf) {
    // A copy, since the list it comes from is gone after this statement.
    const RevisionInfo last = find_revisions(orvan::as_text(*pdf)).back();
    const auto revision = parse_revision(pdf, {}, last);
    return !revision || !find_trap(*revision).empty() ||
           !find_unsigned_part(*revision, 0, {}).empty() ||
           !find_second_reading(*revision, 0).empty();
}

std::optional<std::size_t> revision_signed_at(const RevisionAnalysis& analysis,
                                              std::uint64_t signed_end) {
    const auto revision = find_signed(analysis.revisions, signed_end);
    if (revision == analysis.revisions.end()) return std::nullopt;
    return revision - analysis.revisions.begin();
}

LaterChanges changes_after(const RevisionAnalysis& analysis, std::uint64_t signed_end,
                           const ChangeLimits& limits, bool is_to_be_signed) {
    const auto own = revision_signed_at(analysis, signed_end);
    // Signed bytes that reach the end of the file leave nothing to judge, even if they fit no
    // revision.
    if (!own && signed_end >= analysis.file_size) return {};
    if (!own) return {Verdict::Forbidden, "bytes follow that no signature accounts for"};
    LaterChanges changes;
    const auto since = std::span(analysis.revisions).subspan(*own + 1);
    const auto is_vouched_for = [](const RevisionInfo& revision) {
        return revision.has_signature && !revision.is_open;
    };
    // Counts the signatures still ahead. Each revision takes off its own first, so of three where
    // only the second is signed, the first sees 1 and the others 0. A signature yet to be made is
    // not taken off and vouches for all.
    auto signature_count = std::ranges::count_if(since, is_vouched_for) + is_to_be_signed;
    for (const RevisionInfo& later : since) {
        signature_count -= is_vouched_for(later);
        const bool is_signed_later = signature_count > 0;
        if (!later.objection.empty()) return {Verdict::Forbidden, later.objection};
        // Only the first objection from the limits is kept, and the loop goes on: the additions
        // are still collected, and an objection to a later revision itself still takes over.
        if (changes.objection.empty())
            changes.objection =
                objection_to(later, analysis.revisions[*own], limits, is_signed_later);
        for (const Deed& deed : later.deeds) {
            if (deed.is_filling)
                changes.additions.push_back({LaterAddition::Kind::Field, *deed.field});
            if (deed.page) changes.additions.push_back({.page = deed.page});
        }
    }
    if (!changes.objection.empty()) {
        changes.verdict = Verdict::Forbidden;
        return changes;
    }
    // Begins with the signed revision itself, whereas doubts below count only for later ones. The
    // order of the checks ranks the verdicts: a forbidden change hides an unsigned part, and
    // either hides a mere doubt.
    for (const RevisionInfo& state : std::span(analysis.revisions).subspan(*own)) {
        if (!state.unsigned_part.empty()) return {Verdict::UnsignedPart, state.unsigned_part};
        if (!state.second_reading.empty()) return {Verdict::SecondReading, state.second_reading};
    }
    for (const RevisionInfo& later : since)
        if (!later.doubt.empty()) return {Verdict::Unclear, later.doubt};
    return changes;
}

}  // namespace morvel

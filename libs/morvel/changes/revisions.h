#pragma once

#include <algorithm>
#include <cstdint>
#include <optional>
#include <set>
#include <span>
#include <string>
#include <vector>

#include "base/bytes.h"
#include "change_limits.h"
#include "file_account.h"
#include "page_pictures.h"

namespace morvel {

// Where the signed bytes of a signature end: ByteRange[2] + ByteRange[3].
struct SignatureEnd {
    std::uint64_t end_offset = 0;
    bool is_doc_timestamp = false;
    enum class Standing : std::uint8_t {
        Sound,  // over just these bytes, whoever made it
        Open,   // rests on something that we do not know or no longer accept
        Worthless,
    };
    // A revision that ends with somebody's signature may bring its field along and fill in others;
    // if its standing is open, so is what it shows. Time-stamps, which anybody gets without a key,
    // may show nothing.
    Standing standing = Standing::Sound;
    orvan::pdfobj::ObjectId field = {};
    UnsignedGap gap = {};
};

// What not everybody may do to a signed document. Whoever signs then or later vouches for it,
// unless it is a comment.
struct Deed {
    std::string what;                       // for the reader of a report
    Liberty liberty = Liberty::None;        // with which it is free to all
    std::optional<std::string> field = {};  // by its full name, as signers can lock fields
    bool is_filling = false;  // people see a value there where the earlier signer saw none
    std::optional<std::size_t> page = {};  // on which somebody wrote a note or marked words
    orvan::pdfobj::ObjectId comment = {};  // which it changed; who signed it sees that as a forgery
};

// One state in which the file was once saved: the bytes up to a "%%EOF", as a reader sees them.
struct RevisionInfo {
    // A signature belongs to the revision when its end lies between these two: just past the
    // marker, and past the white space behind it.
    std::uint64_t marker_end = 0;
    std::uint64_t end_offset = 0;

    bool has_signature = false;  // none that is worthless, as for time-stamps
    bool has_doc_timestamp = false;
    bool is_open = false;                                     // by the standing of one of them
    std::vector<orvan::pdfobj::ObjectId> signed_fields = {};  // of these
    std::vector<UnsignedGap> unsigned_gaps = {};
    // What anybody could change without a trace, as readers find it in no signed bytes; else empty.
    std::string unsigned_part = {};
    // What readers take in different ways as it stands; else empty.
    std::string second_reading = {};

    // The rest compares the revision with the one before it.

    // What is never allowed, or else empty. Then every other change is proven harmless: a further
    // signature with its field, a time-stamp, validation data, metadata, annotations that nobody
    // can see.
    std::string objection = {};
    std::vector<Deed> deeds = {};
    std::vector<DrawnPage> drawn_pages = {};
    std::set<orvan::pdfobj::ObjectId> comments = {};  // since the first signature, so far
    // Annotations and fields that it brings, seen or not. Others had their place before.
    std::set<orvan::pdfobj::ObjectId> new_annotations = {};
    // What lay in the earlier bytes and was part of no page until now.
    std::vector<std::uint32_t> revived_objects = {};
    // What no honest program does and nobody can judge, as readers may take it in different ways.
    std::string doubt = {};

    bool is_by_an_authority() const { return has_doc_timestamp && !has_signature; }
    void object_to(const std::string& what) {
        if (objection.empty()) objection = what;
    }
};

struct RevisionAnalysis {
    std::vector<RevisionInfo> revisions;  // from the first signed one on, in file order
    std::uint64_t file_size = 0;
};

// Finds out what was changed after the first of these signatures, which are those that the user
// gets to see.
//
// Throws CoreError when the file has no "%%EOF" or more later revisions than any honest file; what
// happened after signing is then unknown, never "nothing".
RevisionAnalysis analyze_revisions(const orvan::SharedBytes& pdf,
                                   std::span<const SignatureEnd> signatures,
                                   const std::optional<orvan::pdfobj::Password>& password = {});

// Whether readers may come to show another document than now, because they read the file in another
// way: no verdict on later changes will be possible then. For one that is to be signed, without a
// password.
bool has_trap(const orvan::SharedBytes& pdf);

// The index of the revision that ends with these signed bytes.
std::optional<std::size_t> revision_signed_at(const RevisionAnalysis& analysis,
                                              std::uint64_t signed_end);

struct LaterChanges {
    enum class Verdict : std::uint8_t {
        Allowed,  // whether what came covers the pages is another question: their pictures tell it
        Forbidden,
        Unclear,        // nobody can tell what all readers make of what came
        SecondReading,  // nor of the document itself
        UnsignedPart,   // anybody could change what it shows
    };
    Verdict verdict = Verdict::Allowed;
    std::string objection = {};
    // By answers and comments, also unseen ones. None where not all that came is known.
    std::vector<LaterAddition> additions = {};
};

// What the analysis says about the signature whose signed bytes end at `signed_end` and that set
// these limits. One that ends at no revision although bytes follow it is suspicious. Somebody who
// is about to sign vouches for what came before as later signers do.
LaterChanges changes_after(const RevisionAnalysis& analysis, std::uint64_t signed_end,
                           const ChangeLimits& limits = {}, bool is_to_be_signed = false);

// For each of these revisions, with which somebody signed: what all pages show now that they did
// not show then. None where that cannot be told. Without a comparer the analysis alone speaks, and
// nobody can tell what the later looks that it knows of do to the pages.
std::vector<std::optional<PageComparison>> compare_pages(
    orvan::ByteView pdf, const RevisionAnalysis& analysis,
    std::span<const std::size_t> signed_revisions, const PageComparer& comparer);

}  // namespace morvel

#pragma once

#include <qpdf/QPDFObjectHandle.hh>
#include <set>
#include <span>

#include "revisions.h"

namespace morvel {

// An annotation that all viewers hide, or a pop-up that is closed.
bool is_unseen_annotation(QPDFObjectHandle annotation);

// Judges what a revision does to annotations and form fields, and notes in its record what depends
// on the limits that earlier signers have set.
//
// A revision that ends with somebody's sound signature may bring that signature's field and empty
// signature fields along, and fill in fields that were there and empty: that is how a document is
// countersigned. What the first signer saw in a field stays as it was; whether the page can still
// be read under what is new is for others to judge. A time-stamp brings nothing that can be seen.
//
// Without any signature empty fields may be filled in and comments be made where the document
// leaves that open to everybody, which the record tells.
class AnnotationJudge {
  public:
    AnnotationJudge(RevisionInfo& revision, const orvan::pdfobj::Document& before,
                    const orvan::pdfobj::Document& after);

    // For the annotations of a page and for the fields of a form.
    bool may_add(QPDFObjectHandle annotation, int depth = 0);

    // A comment that came after the first signature, where comments are left open to everybody:
    // they can be corrected and taken back, until somebody signs them.
    bool may_correct(orvan::pdfobj::ObjectId annotation);

    // `field` is a field or one of its widgets. For a change of its value or look.
    bool may_fill_in(orvan::pdfobj::ObjectId field);

    // Once all is met: what depends on the other fields, and the pages that show something new.
    // `annotations` are all of the earlier revision, with the fields.
    void finish(std::span<const orvan::pdfobj::ObjectId> annotations);

  private:
    using ObjectId = orvan::pdfobj::ObjectId;

    bool is_by_a_person() const { return revision_.has_signature; }
    std::set<ObjectId> with_widgets(std::span<const ObjectId> fields) const;
    void note_drawn_pages(std::set<ObjectId> drawn);

    RevisionInfo& revision_;
    const orvan::pdfobj::Document& before_;
    const orvan::pdfobj::Document& after_;
    std::set<ObjectId> own_;  // the fields of the revision's signatures, with their widgets
    std::set<ObjectId> filled_;
    std::set<ObjectId> comments_;
    std::set<ObjectId> places_;        // new ones for the signatures of others
    std::set<std::string> new_names_;  // of fields
    std::size_t addition_count_ = 0;
};

}  // namespace morvel

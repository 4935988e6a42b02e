#pragma once

#include <functional>
#include <qpdf/QPDFObjectHandle.hh>
#include <set>

#include "revisions.h"

namespace morvel {

// Whether the later array holds all of the earlier one in the same order, and beyond that only what
// may be added. One that does not exist is null.
bool extends_array(QPDFObjectHandle before, QPDFObjectHandle after,
                   const std::function<bool(QPDFObjectHandle)>& may_add);

// An annotation that shows nothing on the screen or on paper and does nothing by itself.
bool is_unseen_annotation(QPDFObjectHandle annotation);

// Judges what a revision does to annotations and form fields, and notes in its record what depends
// on the limits that earlier signers have set.
//
// A revision that ends with somebody's sound signature may bring that signature's field and empty
// signature fields along, and fill in fields that were there and empty: that is how a document is
// countersigned. What the first signer saw in a field stays as it was; whether the page can still
// be read under what is new is for others to judge. A time-stamp brings nothing that can be seen.
class AnnotationJudge {
  public:
    // `after` is the document as the revision leaves it.
    AnnotationJudge(RevisionInfo& revision, const orvan::pdfobj::Document& after);

    bool revision_is_signed() const {
        return revision_.has_signature || revision_.has_doc_timestamp;
    }
    bool is_by_a_person() const { return revision_.has_signature; }

    bool may_add(QPDFObjectHandle annotation) { return may_add(annotation, 0); }

    // For the annotations of a page, whose order is that in which they cover each other, and for
    // lists of form fields.
    bool may_extend_list(QPDFObjectHandle before, QPDFObjectHandle after);

    bool may_change(QPDFObjectHandle before, QPDFObjectHandle after);

    // `field` is a field or one of its widgets as it was before.
    bool may_fill_in(QPDFObjectHandle field);

    // Once all is judged: notes the pages that show something new.
    void note_drawn_pages();

  private:
    using ObjectId = orvan::pdfobj::ObjectId;

    bool may_add(QPDFObjectHandle annotation, int depth);
    bool may_change_entry(const std::string& key, QPDFObjectHandle field, QPDFObjectHandle after);
    std::set<ObjectId> with_widgets(const std::vector<ObjectId>& fields) const;

    RevisionInfo& revision_;
    const orvan::pdfobj::Document& after_;
    std::set<ObjectId> own_;   // the fields of the revision's signatures, with their widgets
    std::set<ObjectId> open_;  // those of signatures whose standing is open
    std::set<ObjectId> drawn_;
    std::size_t addition_count_ = 0;
};

}  // namespace morvel

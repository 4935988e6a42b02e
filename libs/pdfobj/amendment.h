#pragma once

#include <optional>
#include <vector>

#include "document.h"

namespace orvan::pdfobj {

// Ascending.
struct ChangedObjects {
    std::vector<ObjectId> all;  // what is new or says something else now
    // Of these, what a form can consist of: fields, their values, scripts. Not what is new, which
    // it takes another changed object to lead to, and not pages and what else stands on them.
    std::vector<ObjectId> form_parts;
};

// Changes to a few objects of a document: they are appended, and however large it is, nothing else
// is parsed or written. For the bytes that somebody works on, not for files: what was changed or
// deleted still stands in them. Saving writes such bytes anew (see is_amended).
class Amendment {
  public:
    // None for bytes that have to be written as a whole first: damaged or encrypted ones, and such
    // as were amended very often.
    static std::optional<Amendment> begin(const SharedBytes& bytes);

    void know_pages(const PageList& pages) {
        objects_.know_pages(pages);
        original_.know_pages(pages);
    }

    // To be changed.
    const Document& objects() const { return objects_; }
    // As it was, to be read.
    const Document& original() const { return original_; }

    // Whether all that was read is sound. What would be written for a damaged object may lack
    // things that other readers still find.
    bool is_sound() const;

    // The bytes with the changes; none when is_sound() is false.
    std::optional<Bytes> finish();

    // After finish(): no page came, went or moved, and no form field has got or lost others below
    // it.
    bool keeps_trees() const { return keeps_trees_; }
    // Nor has a page got another size.
    bool keeps_page_sizes() const { return keeps_trees_ && keeps_page_sizes_; }
    const ChangedObjects& changed() const { return changed_; }

    // The objects as they are now.
    Document take_objects() { return std::move(objects_); }

  private:
    Amendment(Document objects, Document original);
    void find_changed();

    Document objects_;
    Document original_;
    ChangedObjects changed_;
    bool keeps_trees_ = true;
    bool keeps_page_sizes_ = true;
};

// Whether the bytes hold earlier states of the document, by an Amendment.
bool is_amended(ByteView bytes);

// FreeNumbers::below of such bytes, none for others.
std::optional<std::uint32_t> first_taken_number(ByteView amended);

}  // namespace orvan::pdfobj

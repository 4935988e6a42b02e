#pragma once

#include <qpdf/QPDFObjectHandle.hh>

namespace morvel {

// An annotation that shows nothing on the screen or on paper and does nothing by itself.
bool is_unseen_annotation(QPDFObjectHandle annotation);

// A revision that ends with a signature may bring form fields along: that is how a document is
// countersigned.
bool may_add_annotation(QPDFObjectHandle annotation, bool revision_is_signed);

// Whether the later list of annotations or fields holds all of the earlier one in the same order,
// which is the order in which they cover each other, and beyond that only what may be added. A
// list that does not exist yet is null.
bool may_extend_list(QPDFObjectHandle before, QPDFObjectHandle after, bool revision_is_signed);

}  // namespace morvel

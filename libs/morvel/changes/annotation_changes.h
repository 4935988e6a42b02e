#pragma once

#include <functional>
#include <qpdf/QPDFObjectHandle.hh>

namespace morvel {

// Whether the later array holds all of the earlier one in the same order, and beyond that only what
// may be added. One that does not exist is null.
bool extends_array(QPDFObjectHandle before, QPDFObjectHandle after,
                   const std::function<bool(QPDFObjectHandle)>& may_add);

// An annotation that shows nothing on the screen or on paper and does nothing by itself.
bool is_unseen_annotation(QPDFObjectHandle annotation);

// A revision that ends with a signature may bring form fields along: that is how a document is
// countersigned.
bool may_add_annotation(QPDFObjectHandle annotation, bool revision_is_signed);

// For the annotations of a page, whose order is that in which they cover each other, and for lists
// of form fields.
bool may_extend_list(QPDFObjectHandle before, QPDFObjectHandle after, bool revision_is_signed);

}  // namespace morvel

#pragma once

#include <optional>
#include <vector>

#include "../glance.h"

namespace orvan::pdfobj {

// A field of a form, a group of fields, or a widget that shows one.
struct FieldNode {
    QPDFObjectHandle object;            // a dictionary
    std::optional<std::size_t> parent;  // its place among the nodes; none at the top
};

// All that hangs below a list such as /Fields, each object once, in the form's order and therefore
// a parent before its kids. For everything that walks a form. Two others look for themselves: the
// signature library, which trusts no file, and fields_multiply(), which asks what PDFium will do.
// For `stored` see Glance.
std::vector<FieldNode> read_field_tree(QPDFObjectHandle fields,
                                       const StoredObjects* stored = nullptr);

}  // namespace orvan::pdfobj

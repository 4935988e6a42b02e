#pragma once

#include "object_import.h"
#include "page_tags.h"

namespace orvan::pdfobj {

// Brings along the structure of imported pages, which screen readers follow, and their language.
// `pages` are their numbers in the source, ascending. It stands behind that of the target until
// settle_tags().
void import_tags(const Document& target, const Document& source, const PageTags& tags,
                 const std::vector<std::size_t>& pages, ObjectImport& import);

}  // namespace orvan::pdfobj

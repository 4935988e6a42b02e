#pragma once

#include "object_import.h"
#include "page_tags.h"

namespace orvan::pdfobj {

// Brings along the structure of imported pages, which screen readers follow, and their language.
// `pages` are their numbers in the source, ascending. A target with pages that have no structure
// gets none.
void import_tags(const Document& target, const Document& source, const PageTags& tags,
                 const std::vector<std::size_t>& pages, ObjectImport& import);

// For a document that was put together of several: screen readers pass over pages without a
// structure where others have one, so all have to have it.
void drop_structure(const Document& document);
bool has_structure(const Document& document);

}  // namespace orvan::pdfobj

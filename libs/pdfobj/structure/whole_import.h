#pragma once

#include "object_import.h"

namespace orvan::pdfobj {

// What a document has besides its pages, for a target that gets all of them: attachments, the
// language, and the structure that screen readers follow. Of one that loses pages these would tell.
void import_whole_document(const Document& target, const Document& source, ObjectImport& import);

// For a document that was put together of several: screen readers pass over pages without a
// structure where others have one, so all have to have it.
void drop_structure(const Document& document);
bool has_structure(const Document& document);

}  // namespace orvan::pdfobj

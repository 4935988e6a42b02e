#pragma once

#include "object_set.h"

namespace orvan::pdfobj {

// Takes the content of these pages out of the document's structure tree, which may repeat its text
// for readers of the screen. Answers the elements that are gone: other tables still name them.
ObjectSet remove_structure(const Document& document, const ObjectSet& removed_pages);

}  // namespace orvan::pdfobj

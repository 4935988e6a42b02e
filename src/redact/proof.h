#pragma once

#include "marked_page.h"
#include "page_letters.h"
#include "pdfobj/structure/object_set.h"

namespace orvan::redact {

// Throws AppError when an image or form that was taken from under a mark is still in the file.
void require_gone(const pdfobj::Document& document, const pdfobj::ObjectSet& taken,
                  const std::vector<MarkedPage>& pages);

// Throws AppError unless every letter under a mark has gone from a page, and every one that no mark
// touches still stands in its place.
void require_only_marked_gone(const PageLetters& before, const PageLetters& after,
                              const Boxes& marks);

}  // namespace orvan::redact

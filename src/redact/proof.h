#pragma once

#include "marked_page.h"
#include "pdfobj/structure/object_set.h"

namespace orvan::redact {

// Throws AppError when an image or form that was taken from under a mark is still in the file.
void require_gone(const pdfobj::Document& document, const pdfobj::ObjectSet& taken,
                  const std::vector<MarkedPage>& pages);

}  // namespace orvan::redact

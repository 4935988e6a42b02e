#pragma once

#include <cstddef>
#include <vector>

#include "pdf/pdfium_document.h"
#include "pdfobj/document.h"
#include "pdfobj/structure/object_set.h"
#include "redact/marks/marks.h"

namespace orvan::redact {

// Throws AppError when an image or form that was taken from under a mark is still in the file, and
// no page shows as much of it.
void require_gone(const pdfobj::Document& before, const pdfobj::Document& after,
                  const pdfobj::ObjectSet& taken, const std::vector<MarkedPage>& pages);

// Throws AppError unless every letter under a mark has gone from the page, and all that no mark
// touches is still there, in its place: letters, lines and pictures.
void require_only_marked_gone(const pdf::PdfiumDocument& before, const pdf::PdfiumDocument& after,
                              const MarkedPage& page);
// Likewise for the letters of other pages: they share fonts with the marked ones. Inside a copy of
// the process.
void require_same_letters(const pdf::PdfiumDocument& before, const pdf::PdfiumDocument& after,
                          const std::vector<std::size_t>& pages);

// The pages whose letters may stand otherwise than before, as far as the files tell: something that
// they are drawn from, such as a font, is not the same any more. Both have the same pages.
std::vector<std::size_t> pages_with_changes(const pdfobj::Document& before,
                                            const pdfobj::Document& after);

}  // namespace orvan::redact

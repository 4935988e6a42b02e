#pragma once

#include "marks.h"
#include "pdfobj/structure/object_set.h"
#include "redact/words/compared_words.h"

namespace orvan::redact {

// Takes away the annotations and form fields under marks, with what answers them, and the values of
// these fields wherever they stand. The marks themselves go from all pages. Throws AppError when
// one crosses the edge of a mark: it can't be kept nor removed.
void remove_marked_annotations(const pdfobj::Document& document,
                               const std::vector<MarkedPage>& pages);

// What comments and fields under the page's marks say.
Words words_of_annotations(const MarkedPage& page);

// Those of the page that cross the edge of a mark and can only go or stay as a whole.
std::vector<QPDFObjectHandle> annotations_across_marks(const MarkedPage& page);

// Those whose drawing loses what is under the marks: what crosses their edges and does nothing but
// show something, highlights and the like, which stay with their comments, and what a field shows
// until somebody signs there, which stays itself.
std::vector<QPDFObjectHandle> annotations_to_cut(const MarkedPage& page);

// A highlight, or a line under or through words.
bool is_text_markup(QPDFObjectHandle annotation);

// A signature field stays, also when it lies under a mark.
bool is_signature_field(QPDFObjectHandle annotation);

// Takes them off these pages in the same way: with answers and values.
void remove_annotations(const pdfobj::Document& document,
                        const std::vector<QPDFObjectHandle>& pages, pdfobj::ObjectSet annotations);

}  // namespace orvan::redact

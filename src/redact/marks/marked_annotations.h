#pragma once

#include "marked_page.h"
#include "pdfobj/structure/object_set.h"
#include "redact/words/compared_words.h"

namespace orvan::redact {

// Makes what can join them (can_join_page) a part of their pages that cross the edge of a mark, so
// that only what is under the mark goes.
void join_crossed_annotations(pdf::EngineDocument& document, const std::vector<Area>& areas);

// Takes away the annotations and form fields under marks, with what answers them, and the values of
// these fields wherever they stand. The marks themselves go from all pages. Throws AppError when
// one crosses the edge of a mark: it can't be kept nor removed.
void remove_marked_annotations(const pdfobj::Document& document,
                               const std::vector<MarkedPage>& pages);

// What comments and fields under the page's marks say.
Words words_of_annotations(const MarkedPage& page);

// Those of the page that cross the edge of a mark and can't join it.
std::vector<QPDFObjectHandle> annotations_across_marks(const MarkedPage& page);

// Its choices show only to who opens it; those of other lists always.
bool is_drop_down(QPDFObjectHandle field);

// A signature field stays, also when it lies under a mark.
bool is_signature_field(QPDFObjectHandle annotation);

// Takes them off these pages in the same way: with answers and values.
void remove_annotations(const pdfobj::Document& document,
                        const std::vector<QPDFObjectHandle>& pages, pdfobj::ObjectSet annotations);

}  // namespace orvan::redact

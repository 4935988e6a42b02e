#pragma once

#include "pdfobj/document.h"
#include "text_cut.h"

namespace orvan::redact {

struct MarkedPage {
    std::size_t index = 0;
    QPDFObjectHandle page;
    Boxes marks;
};

// Takes away the annotations and form fields under marks, with what answers them, and the values of
// these fields wherever they stand. The marks themselves go from all pages. Throws AppError when
// one crosses the edge of a mark: it can't be kept nor removed.
void remove_marked_annotations(const pdfobj::Document& document,
                               const std::vector<MarkedPage>& pages);

}  // namespace orvan::redact

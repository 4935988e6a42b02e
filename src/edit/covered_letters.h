#pragma once

#include "pdf/pdfium_document.h"
#include "read_back.h"

namespace orvan::edit {

struct ReadPage {
    const pdf::PdfiumDocument& document;
    std::size_t page = 0;
    const pdf::PageTextLayout& texts;
};

// Answers the places of the edits, among those given, that have put letters where nobody sees them:
// under a bar or another shape, or on one of their own colour. Whoever searches or copies the text
// would still find them there. Letters that were hidden before may stay so.
std::vector<std::size_t> find_covered_edits(const ReadPage& before, const ReadPage& after,
                                            const std::vector<MadeEdit>& edits);

}  // namespace orvan::edit

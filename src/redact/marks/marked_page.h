#pragma once

#include <cstddef>
#include <vector>

#include "base/boxes.h"
#include "marks.h"
#include "pdfobj/document.h"
#include "pdfobj/structure/page_frame.h"
#include "redact/reading/scanned_words.h"

namespace orvan::redact {

struct MarkedPage {
    const pdfobj::Document* document = nullptr;  // has to outlive it
    std::size_t index = 0;
    QPDFObjectHandle page;
    pdfobj::PageFrame frame;  // that the marks were told in
    Boxes marks;
    ScannedLetters scanned;
    bool has_redrawn = false;  // see ContentCut
    Boxes emptied;             // where more went than the marks cover: all of a picture or sample
};

// In order, with annotations that are objects. The areas are on pages that exist.
std::vector<MarkedPage> find_marked_pages(const pdfobj::Document& objects,
                                          const std::vector<Area>& areas);

}  // namespace orvan::redact

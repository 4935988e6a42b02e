#pragma once

#include <optional>

#include "pdfium_document.h"
#include "pdfobj/document.h"

namespace orvan::pdf {

// PDFium reads the words in layers as well that it does not show. In a copy of the document they
// are marked, since it does not tell which layer an object is in.
class UnseenTexts {
  public:
    explicit UnseenTexts(const PdfiumDocument& document);

    // The page from that copy, with the same objects; null when nothing of it is hidden.
    Page load_marked(std::size_t page);

  private:
    std::optional<pdfobj::Document> objects_;  // none for files without layers
    std::optional<PdfiumDocument> marked_;
};

// Whether layers can decide on anything that the page draws: most have none.
bool may_lie_in_layers(const Page& page);

// Whether the text or form belongs to a hidden layer by itself. Only in a marked page.
bool is_unseen(FPDF_PAGEOBJECT object);

}  // namespace orvan::pdf

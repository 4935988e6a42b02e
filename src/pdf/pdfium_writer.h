#pragma once

#include "base/bytes.h"
#include "pdfium.h"

namespace orvan::pdf {

// The document as PDFium writes it, which takes about `expected_size` bytes; null when it fails.
SharedBytes write_pdfium_document(FPDF_DOCUMENT document, FPDF_DWORD security,
                                  std::size_t expected_size);

}  // namespace orvan::pdf

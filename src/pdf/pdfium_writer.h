#pragma once

#include <optional>

#include "base/bytes.h"
#include "pdfium.h"

namespace orvan::pdf {

// The document as PDFium writes it, which takes about `expected_size` bytes; none when it fails.
std::optional<Bytes> write_pdfium_document(FPDF_DOCUMENT document, FPDF_DWORD security,
                                           std::size_t expected_size);

}  // namespace orvan::pdf

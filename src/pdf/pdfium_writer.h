#pragma once

#include <optional>

#include "base/bytes.h"
#include "pdfium.h"

namespace orvan::pdf {

// The document as PDFium writes it; none when it fails.
std::optional<Bytes> write_pdfium_document(FPDF_DOCUMENT document, FPDF_DWORD security);

}  // namespace orvan::pdf

#pragma once

#include "base/bytes.h"

namespace orvan::pdf {

// Puts right what PDFium gets wrong in a file that it has just written. `version` is that of the
// document as it was opened, 17 for PDF 1.7; 0 when it is not known.
void correct_pdfium_file(Bytes& file, int version);

}  // namespace orvan::pdf

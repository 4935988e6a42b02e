#pragma once

#include "base/bytes.h"

namespace orvan::print {

// A file can hold layers and notes that show one thing on the screen and another one on paper. In
// this copy nothing is left to decide: layers are as the window shows them, and notes that are
// meant for the screen alone, or for paper alone, are on neither. Takes what write_document() made;
// throws PdfError.
SharedBytes with_settled_looks(const SharedBytes& file);

}  // namespace orvan::print

#pragma once

#include "base/bytes.h"

namespace orvan::print {

// A file can hold layers and notes that show one thing on the screen and another one on paper. In
// this copy nothing is left to decide: it has what the window shows, but for buttons and the like
// that are meant for the screen. Takes what write_document() made; throws PdfError.
SharedBytes with_settled_looks(const SharedBytes& file);

}  // namespace orvan::print

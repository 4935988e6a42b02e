#pragma once

#include <set>

#include "document.h"

namespace orvan::pdfobj {

// The numbers of the streams that objects are packed in.
std::set<int> object_streams(const Document& document);

// Whether they are made to unfold to more than objects ever take. Whoever writes the document
// anew reads them all, and PDFium keeps what it has read.
bool is_packed_without_end(const Document& document);

}  // namespace orvan::pdfobj

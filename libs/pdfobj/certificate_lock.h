#pragma once

#include "base/bytes.h"

namespace orvan::pdfobj {

// Whether the file was encrypted for people with certificates, whose keys alone open it. False for
// what is no PDF.
bool is_for_certificates(const SharedBytes& bytes);

}  // namespace orvan::pdfobj

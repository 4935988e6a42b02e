#pragma once

#include "document.h"

namespace orvan::pdfobj {

// The number above which new objects can stand: `highest`, or a higher one that something refers to
// though no object has it. Such a dead reference would come to life with the new object.
std::uint32_t highest_referred_number(const Document& document, std::uint32_t highest);

}  // namespace orvan::pdfobj

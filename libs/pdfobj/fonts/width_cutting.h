#pragma once

#include <vector>

#include "../document.h"

namespace orvan::pdfobj {

// Takes out of a font's lists the widths of letters that no text shows in it: whoever knows the
// font reads the letters from them. Likewise where the lists tell which outline a letter has.
void cut_widths(const Document& document, QPDFObjectHandle font, const std::vector<bool>& codes);

}  // namespace orvan::pdfobj

#pragma once

#include <map>
#include <vector>

#include "../document.h"

namespace orvan::pdfobj {

// The part of a composite font that describes its letters; other fonts do so themselves.
QPDFObjectHandle describing_part(QPDFObjectHandle font);

// As a font lists them: by the codes of a simple font, or by the numbers that a composite one has
// for its letters.
using Widths = std::map<std::uint32_t, QPDFObjectHandle>;
Widths read_widths(QPDFObjectHandle font);
void write_widths(QPDFObjectHandle font, const Widths& widths);

// Takes out of a font's lists the widths of letters that no text shows in it: whoever knows the
// font reads the letters from them. Likewise where the lists tell which outline a letter has.
void cut_widths(const Document& document, QPDFObjectHandle font, const std::vector<bool>& codes);

}  // namespace orvan::pdfobj

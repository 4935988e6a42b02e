#pragma once

#include <cstdint>
#include <vector>

#include "base/geometry.h"
#include "document.h"

namespace orvan::pdfobj {

// The pages in order, read from /Pages without changing anything. Loops and over-deep trees are
// cut; a node without /Kids counts as a page whatever its /Type says. Each page that is
// walked over is read from the file: who needs an early one asks for no more than that.
std::vector<QPDFObjectHandle> read_pages(const Document& document, std::size_t at_most = SIZE_MAX);

// The page's own entry or the one it inherits (/MediaBox, /CropBox, /Rotate, /Resources); null
// object when neither exists.
QPDFObjectHandle inherited(QPDFObjectHandle page, const std::string& key);

// MediaBox cut to CropBox as viewers show it, inherited boxes included; Letter when there is none.
Rect visible_box(QPDFObjectHandle page);
Rect media_box(QPDFObjectHandle page);

// Clockwise quarter turns, 0 to 3.
int quarter_turns(QPDFObjectHandle page);

}  // namespace orvan::pdfobj

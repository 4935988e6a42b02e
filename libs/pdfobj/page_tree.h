#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "base/geometry.h"
#include "glance.h"

namespace orvan::pdfobj {

// The pages in order, read from /Pages without changing anything. Loops are cut; a node without
// /Kids counts as a page whatever its /Type says. Each page that is walked over is read from the
// file: who needs an early one asks for no more than that.
std::vector<QPDFObjectHandle> read_pages(const Document& document, std::size_t at_most = SIZE_MAX);

// One page. Throws AppError when there is none with this index.
QPDFObjectHandle page_at(const Document& document, std::size_t index);

// The page's own entry or the one it inherits (/MediaBox, /CropBox, /Rotate, /Resources); null
// object when neither exists. Trees of hostile files may be rings.
QPDFObjectHandle inherited(const Glance& page, const std::string& key,
                           std::size_t most_levels = 500);

// A list of four numbers, with the corners in the file's order; none for anything else.
std::optional<Rect> read_rect(QPDFObjectHandle array);

// MediaBox cut to CropBox as viewers show it, inherited boxes included; Letter when there is none.
Rect visible_box(const Glance& page);
Rect media_box(const Glance& page);

// Clockwise quarter turns, 0 to 3.
int quarter_turns(const Glance& page);

}  // namespace orvan::pdfobj

#pragma once

#include <optional>
#include <string>
#include <vector>

#include "page_layer.h"
#include "pdfobj/page_painting.h"

namespace orvan::ocr {

// Marked content around the unseen text of a word that was recognised, and may be wrong, until
// somebody has checked it: "/Span <</OrvanScan[...]>> BDC". On pages that become editable it tells
// how the word looks: whoever writes it anew in place of its ink finds there what it takes.
std::string doubt_mark(const std::optional<ScannedLook>& look);
std::optional<ScannedLook> look_in(const pdfobj::PagePainting& painting,
                                   const pdfobj::PaintedText& text);

// As short as it can be, with so many steps to the unit, and a space.
std::string number(double value, double steps = 100);

// "0.2 0.2 0.2 rg\n"
std::string colour_operation(const Colour& colour);

// What a word replaces must not stay below it: once somebody has changed a name, nobody may find
// the former one. Where the page's picture can't be changed, it is painted over. `placing` leads
// from the areas to the page.
void take_ink_out(const pdfobj::Document& document, QPDFObjectHandle page,
                  const std::vector<ScannedLook>& looks, const Matrix& placing);

}  // namespace orvan::ocr

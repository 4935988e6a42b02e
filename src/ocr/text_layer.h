#pragma once

#include <vector>

#include "page_layer.h"
#include "pdfobj/document.h"

namespace orvan::ocr {

// Writes what was recognised into the document. Each word is a text of its own, stretched to the
// width of its picture; those that only serve to be found and copied are drawn invisibly (render
// mode 3), by which everybody knows such a layer. The rest of a page's content stays as it is, but
// for an earlier layer, which goes. Throws AppError.
void write_layers(const pdfobj::Document& document, const std::vector<PageLayer>& layers);

}  // namespace orvan::ocr

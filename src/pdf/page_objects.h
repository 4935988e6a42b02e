#pragma once

#include <optional>

#include "base/geometry.h"
#include "pdfium_owners.h"

namespace orvan::pdf {

// What a page is made of, in PDFium: texts, images, paths. None for what cannot be told.

// The upright box around the object, which may be turned itself.
std::optional<Rect> page_object_quad_bounds(FPDF_PAGEOBJECT object);

std::optional<Matrix> page_object_matrix(FPDF_PAGEOBJECT object);

}  // namespace orvan::pdf

#pragma once

#include <array>
#include <vector>

#include "morvel/appearance/placement.h"
#include "pdfobj/document.h"
#include "portal_signing/signing_choices.h"

namespace orvan::sign {

// The visible box of a page, in its own coordinates, and how far it is shown turned.
struct PageGeometry {
    float x0 = 0, y0 = 0, x1 = 0, y1 = 0;
    int rotation = 0;  // 0, 90, 180 or 270
};

// Where a signature will lie must be beyond doubt, so a page tree that readers could understand in
// different ways is refused. Throws AppError: its text tells what is wrong, for a sentence that the
// caller begins.
std::vector<PageGeometry> collect_page_geometries(const pdfobj::Document& document);

// The box in the page's coordinates. Throws AppError like the other.
morvel::RectPlacement normalize_signature_rect(const PageGeometry& page, const NormRect& rect);

}  // namespace orvan::sign

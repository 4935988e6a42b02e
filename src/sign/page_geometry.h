#pragma once

#include <vector>

#include "morvel/appearance/placement.h"
#include "pdfobj/structure/page_frame.h"
#include "portal_signing/signing_choices.h"

namespace orvan::sign {

// The visible boxes of all pages. Where a signature will lie must be beyond doubt, so a page tree
// that readers could understand in different ways is refused. Throws AppError: its text tells what
// is wrong, for a sentence that the caller begins.
std::vector<pdfobj::PageFrame> collect_page_frames(const pdfobj::Document& document);

// The box in the page's coordinates. Throws AppError like the other.
morvel::RectPlacement normalize_signature_rect(const pdfobj::PageFrame& page, const NormRect& rect);

}  // namespace orvan::sign

#pragma once

#include <cstddef>
#include <optional>
#include <string>

#include "base/geometry.h"
#include "pdfium_owners.h"

namespace orvan::pdf {

// What a page is made of, in PDFium: texts, images, paths. Every function that can fail answers
// null, none or false, for which callers have their own words.
//
// Changes of a page reach its content with regenerate_page_content(): once, after all of them,
// since it takes the longer the larger the document is. Inserting leaves the streams that were
// there as they are. Changing or removing what was there would have its whole stream written anew,
// without all that PDFium cannot express: that is done in the content (pdfobj/painting_changes.h).

// Can be measured as it is. The font is one of this document.
PageObject new_text_object(FPDF_DOCUMENT document, FPDF_FONT font, float font_size,
                           const std::string& text);

// On top of all others; answers it, now owned by the page.
FPDF_PAGEOBJECT insert_page_object(const Page& page, PageObject object);

// A new text with its origin at this place.
FPDF_PAGEOBJECT new_text_object_at(FPDF_DOCUMENT document, const Page& page, FPDF_FONT font,
                                   float font_size, const std::string& text, Point origin);

// Takes the object off its page.
PageObject page_object_at(const Page& page, std::size_t index);

// The upright box around the object, which may be turned itself.
std::optional<Rect> page_object_quad_bounds(FPDF_PAGEOBJECT object);

std::optional<Matrix> page_object_matrix(FPDF_PAGEOBJECT object);

bool regenerate_page_content(const Page& page);

}  // namespace orvan::pdf

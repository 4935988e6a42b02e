#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "base/geometry.h"
#include "pdfium_owners.h"

namespace orvan::pdf {

// What a page is made of, in PDFium: texts, images, paths. None for what cannot be told.

// The upright box around the object, which may be turned itself.
std::optional<Rect> page_object_quad_bounds(FPDF_PAGEOBJECT object);

std::optional<Matrix> page_object_matrix(FPDF_PAGEOBJECT object);

// By which edits name the page's objects, in the order in which these are painted. They are
// numbered in this order, but a text that an edit has added in between keeps the number that it got
// then: so no edit changes the id of what was there before.
std::vector<std::uint64_t> page_object_ids(const Page& page);

// The place of the one that draws a text, which may be a cell among others.
std::optional<std::size_t> place_of_text(const std::vector<std::uint64_t>& ids, std::uint64_t text);

}  // namespace orvan::pdf

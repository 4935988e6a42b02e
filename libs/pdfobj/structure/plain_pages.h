#pragma once

#include "../document.h"

namespace orvan::pdfobj {

// Readers put up with pages that are also nodes of the page tree, and with contents that are packed
// or written in odd or damaged ways, but each makes something else of them. From now on the
// document says plainly what we read in it. False when it leaves no doubt, and is as it was.
bool settle_pages(const Document& document);

// The same for what the pages and their looks draw: what is written or named there in an odd way is
// gone from now on.
bool settle_drawings(const Document& document);

// Whether all readers find the same pages in it, in the same order.
bool has_plain_page_tree(const Document& document);

}  // namespace orvan::pdfobj

#pragma once

#include <cstddef>
#include <vector>

#include "../document.h"

namespace orvan::pdfobj {

// Makes the pages with these indexes the document's pages, in this order. An index that is listed
// again gives a copy with links and form fields of its own. A page that is not listed goes, with
// all that belongs to it. Everything else (bookmarks, named destinations, page labels, layers,
// attachments) stays good.
void set_page_order(const Document& document, const std::vector<std::size_t>& order);

// Makes these page objects of the document its pages, in this order. None may stand in it twice.
void set_pages(const Document& document, const std::vector<QPDFObjectHandle>& pages);

// The pages, ready to be moved: every one an object of its own that states what it used to inherit.
std::vector<QPDFObjectHandle> free_pages(const Document& document);

}  // namespace orvan::pdfobj

#pragma once

#include <cstddef>
#include <vector>

#include "pdfobj/document.h"

namespace orvan::combine {

// Makes the pages with these indexes the document's pages, in this order. An index that is listed
// again gives a copy with links and form fields of its own. A page that is not listed goes, and
// with it whatever would keep its content in the file: its fields, the links and bookmarks to it.
// Everything else (bookmarks, named destinations, page labels, layers, attachments) stays good.
void set_page_order(const pdfobj::Document& document, const std::vector<std::size_t>& order);

// Makes these page objects of the document its pages, in this order. None may stand in it twice.
void set_pages(const pdfobj::Document& document, const std::vector<QPDFObjectHandle>& pages);

// The pages, ready to be moved: every one an object of its own that states what it used to inherit.
std::vector<QPDFObjectHandle> free_pages(const pdfobj::Document& document);

// Takes away what belongs to the document and not to its pages (bookmarks, attachments, scripts,
// properties), and the values of signatures, which hold for the whole file only. For a new file
// made of some of the pages.
void reduce_to_pages(const pdfobj::Document& document);

}  // namespace orvan::combine

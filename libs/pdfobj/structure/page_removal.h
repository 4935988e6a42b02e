#pragma once

#include <vector>

#include "../document.h"

namespace orvan::pdfobj {

// Takes out of the document whatever would keep the content of removed pages in the file, or lead
// to it: form fields, notes, the structure tree, links, bookmarks, named destinations. `kept` are
// the pages that stay.
void remove_pages(const Document& document, const std::vector<QPDFObjectHandle>& kept,
                  const std::vector<QPDFObjectHandle>& removed);

// The same for pages that others are about to take the place of: what leads to them stays, and
// finds the new ones. The page objects are left empty.
void clear_pages(const Document& document, const std::vector<QPDFObjectHandle>& kept,
                 const std::vector<QPDFObjectHandle>& cleared);

}  // namespace orvan::pdfobj

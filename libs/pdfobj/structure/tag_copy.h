#pragma once

#include <utility>

#include "../document.h"

namespace orvan::pdfobj {

// Pages of the document and their copies, which have their places in it.
using CopiedPages = std::vector<std::pair<QPDFObjectHandle, QPDFObjectHandle>>;

// Lets screen readers read the copies as they read the pages.
void copy_tags(const Document& document, const CopiedPages& copies);

}  // namespace orvan::pdfobj

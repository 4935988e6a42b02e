#pragma once

#include <cstdint>

#include "pdf/pdfium_document.h"

namespace orvan::redact {

// What searching can do for a page: in the words of a scan it finds nothing.
enum class PageKind : std::uint8_t { Searchable, ImageOnly, InvisibleOcrOnly, Empty };

const char* name_of(PageKind kind);

// Throws AppError for a page that can't be loaded.
PageKind page_kind(const pdf::PdfiumDocument& document, std::size_t page);

}  // namespace orvan::redact

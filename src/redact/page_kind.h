#pragma once

#include <cstdint>

#include "base/page_values.h"
#include "pdf/pdfium_document.h"

namespace orvan::redact {

// What searching can do for a page. In pictures of words it finds nothing, and in letters that only
// people can tell, since their font does not say what they are, as little: both are ImageOnly. In
// the recognised text of a scan it finds what was read rightly.
enum class PageKind : std::uint8_t { Searchable, ImageOnly, InvisibleOcrOnly, Empty };

const char* name_of(PageKind kind);

// Throws AppError for a page that can't be loaded.
PageKind page_kind(const pdf::PdfiumDocument& document, std::size_t page);

// The place of a word that was recognised in a scan, with the edges of its letters: they reach a
// little over what recognition says.
NormRect with_scanned_edges(const NormRect& word);

}  // namespace orvan::redact

#pragma once

#include <cstdint>

#include "base/packed_values.h"
#include "pdf/pdfium_document.h"

namespace orvan::redact {

// What searching can do for a page. In pictures of words it finds nothing, and in letters that only
// people can tell, since their font does not say what they are, as little: both are ImageOnly. In
// the recognised text of a scan it finds what was read rightly.
enum class PageKind : std::uint8_t { Searchable, ImageOnly, InvisibleOcrOnly, Empty };

const char* name_of(PageKind kind);

struct PageNature {
    PageKind kind = PageKind::Empty;
    bool has_pictures = false;          // words in them are not found
    bool has_misleading_texts = false;  // as in pdf::has_misleading_texts()
};

// Throws AppError for a page that can't be loaded.
PageNature page_nature(const pdf::PdfiumDocument& document, std::size_t page);

}  // namespace orvan::redact

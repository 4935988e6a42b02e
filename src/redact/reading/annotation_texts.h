#pragma once

#include <optional>
#include <vector>

#include "pdf/engine.h"
#include "pdf/text/page_text_layout.h"

namespace orvan::redact {

// What an annotation shows on its page: typed words, a stamp, a header, a field that is filled in.
// Nobody who reads the page can tell that from the page's own text.
struct AnnotationText {
    std::size_t page = 0;
    pdf::PageTextLayout text;  // in its place on the page; its ids are like none of the page
    // Of what can only go as a whole, such as a field: where it stands.
    std::optional<NormRect> whole;
};

// Of one page or all, in the order in which they are painted. Throws AppError.
std::vector<AnnotationText> read_annotation_texts(pdf::Engine& engine, pdf::RequestKind kind,
                                                  const std::string& document_id,
                                                  std::optional<std::size_t> page = std::nullopt);

}  // namespace orvan::redact

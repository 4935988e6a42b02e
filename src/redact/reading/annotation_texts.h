#pragma once

#include <optional>
#include <vector>

#include "pdf/engine.h"
#include "pdf/text/annotation_texts.h"

namespace orvan::redact {

// See pdf::AnnotationText. What the file tells comes first.
struct AnnotationText {
    std::size_t page = 0;
    pdf::PageTextLayout text;  // in its place on the page; its ids are like none of the page
    // Of what can only go as a whole, such as a field: where it stands.
    std::optional<NormRect> whole;
};

// Of one page or all, in the order in which they are painted. Throws AppError.
std::vector<AnnotationText> read_annotation_texts(pdf::Engine& engine,
                                                  const std::string& document_id,
                                                  std::optional<std::size_t> page = std::nullopt);

}  // namespace orvan::redact

#pragma once

#include <map>

#include "annotation_input.h"
#include "pdf/engine.h"
#include "pdf/text/page_text_layout.h"

namespace orvan::annotate {

// What people have typed onto the pages of an open document, by page: the window keeps it beside
// the document, and it is found there all the same. Throws AppError.
std::map<std::size_t, pdf::PageTextLayout> read_typed_texts(pdf::Engine& engine,
                                                            const std::string& document_id,
                                                            std::vector<AnnotationInput> drawings);

}  // namespace orvan::annotate

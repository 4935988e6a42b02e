#pragma once

#include "pdf/engine_document.h"
#include "pdfobj/structure/outline.h"

namespace orvan::bookmarks {

// Engine thread only.

std::vector<pdfobj::BookmarkNode> list_bookmarks(pdf::EngineDocument& document);

// Replaces them all. Throws AppError, and then nothing has changed.
void set_bookmarks(pdf::EngineDocument& document, const std::vector<pdfobj::BookmarkNode>& nodes);

}  // namespace orvan::bookmarks

#pragma once

#include <map>
#include <set>

#include "pdf/engine.h"
#include "pdf/text/page_text_layout.h"

namespace orvan::redact {

// Texts of pages in which the box of a letter is its room on the line. A mark of the shape of what
// is drawn would go on telling, in black, how high and deep the letters of a word reached. In scans
// it is that of the whole word, as nobody knows where its letters are.
using RoomTexts = std::map<std::size_t, pdf::PageTextLayout>;  // by page

// Of these pages. Throws AppError.
RoomTexts read_rooms(pdf::Engine& engine, const std::string& document_id,
                     const std::set<std::size_t>& pages);

// Where a text says something else than it draws, people see what it draws, and whoever searches
// the file finds what a clip hides: `misleading`, the pages with such texts, as they are drawn. And
// all pages where some font is not read as it says. Throws AppError.
RoomTexts read_misleading_texts(pdf::Engine& engine, const std::string& document_id,
                                const std::set<std::size_t>& misleading);

}  // namespace orvan::redact

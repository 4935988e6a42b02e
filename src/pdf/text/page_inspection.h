#pragma once

#include <cstddef>
#include <cstdint>

#include "page_text_layout.h"
#include "pdf/pdfium_document.h"
#include "pdf/text/letters/text_objects.h"

namespace orvan::pdf {

// Reads one page's text anew and changes nothing. Throws AppError. Whoever may wait for a copy of
// the process uses read_page_text() instead. Words in layers that are not shown are left out, and
// so is what clips cut off; of a text that is seen in part, all letters are told.
PageTextLayout inspect_page_text(const PdfiumDocument& document, std::size_t page);
// The same for one that is loaded: see PdfiumDocument::load_seen_page().
PageTextLayout inspect_page_text(const Page& page);

// Around what is drawn, or around the room on the line: that tells nothing of the letters. Or
// around what is seen: letters that a clip cuts off have empty boxes at the end of their text.
enum class CharBoxes : std::uint8_t { Seen, Ink, Room };

// With all words that nobody sees. The same text in the same blocks whatever the boxes.
PageTextLayout inspect_page_text(const PdfiumDocument& document, std::size_t page,
                                 TextReading reading, CharBoxes boxes);

}  // namespace orvan::pdf

#pragma once

#include <vector>

#include "base/geometry.h"
#include "content_traces.h"
#include "remaining_content.h"

namespace orvan::redact {

using Boxes = std::vector<Rect>;  // on the page

// More than touching: boxes that share an edge are apart.
bool overlaps(const Rect& rect, const Boxes& boxes);
bool lies_within(const Rect& rect, const Boxes& boxes);  // within a single one

// By which a letter is judged, given where it leaves ink: it is under a mark as soon as its middle
// is. Marks touch the edges of others all the time: slanted ones beside the marked word, and in the
// next line what reaches above or below it.
Rect middle_of(const Rect& ink, double em);

// Takes the letters under marks out of the texts, and adds them to `removed` as far as their font
// tells what they are. `placement` leads from the content to the page.
void cut_texts(const pdfobj::PagePainting& painting, const Matrix& placement, const Boxes& marks,
               ContentCuts& cuts, CutSequences& sequences, std::u32string& removed);

// What is left of a text without the letters that lie outside of a box as a whole; none when it has
// no such letter.
std::optional<std::vector<pdfobj::TextElement>> letters_in(const pdfobj::PaintedText& text,
                                                           const Matrix& placement,
                                                           const Rect& box);

}  // namespace orvan::redact

#pragma once

#include <functional>
#include <vector>

#include "base/geometry.h"
#include "content_traces.h"
#include "remaining_content.h"

namespace orvan::redact {

using Boxes = std::vector<Rect>;  // on the page

// More than touching: boxes that share an edge are apart.
bool overlaps(const Rect& rect, const Boxes& boxes);
bool lies_within(const Rect& rect, const Boxes& boxes);  // within a single one

// All that lies outside of a box, with some room around it.
Boxes margins_of(const Rect& box, double room_across = 0, double room_up = 0);

// By which a letter is judged, given where it leaves ink: it is under a mark as soon as its middle
// is. Marks touch the edges of others all the time: slanted ones beside the marked word, and in the
// next line what reaches above or below it.
Rect middle_of(const Rect& ink, double em);

// Whether a letter is to go. `offset` is the way to its origin from where the text begins, and
// `placement` leads from the content to the page.
using LetterJudge = std::function<bool(const pdfobj::PaintedText& text, double offset,
                                       std::uint32_t code, const Matrix& placement)>;
LetterJudge letters_under(const Boxes& marks);  // which have to outlive it
// Those that lie beyond its edges as a whole, and do not form what others are seen through.
LetterJudge letters_outside(const Rect& box);

// Takes letters out of the texts, and adds them to `removed` as far as their font tells what they
// are.
void cut_texts(const pdfobj::PagePainting& painting, const Matrix& placement,
               const LetterJudge& goes, ContentCuts& cuts, CutSequences& sequences,
               std::u32string& removed);

}  // namespace orvan::redact

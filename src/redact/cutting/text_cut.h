#pragma once

#include <functional>

#include "base/boxes.h"
#include "content_traces.h"
#include "remaining_content.h"

namespace orvan::redact {

// By which a letter is judged, given where it leaves ink: it is under a mark as soon as its middle
// is. Marks touch the edges of others all the time: slanted ones beside the marked word, and in the
// next line what reaches above or below it.
Rect middle_of(const Rect& ink, double em);

// Whether a letter is to go. `offset` is the way to its origin from where the text begins, and
// `placement` leads from the content to the page.
using LetterJudge = std::function<bool(const pdfobj::PaintedText& text, double offset,
                                       std::uint32_t code, const Matrix& placement)>;
// The marks have to outlive it. Letters that nobody sees may stand for those of a picture: `seen`
// tells where these are, given where on the page theirs are written.
using SeenPlace = std::function<Rect(const Rect& written)>;
LetterJudge letters_under(const Boxes& marks, SeenPlace seen = {});
// Those that lie beyond its edges as a whole, and do not form what others are seen through.
LetterJudge letters_outside(const Rect& box);

// Takes letters out of the texts, and adds them to `removed` as far as their font tells what they
// are.
void cut_texts(const pdfobj::PagePainting& painting, const Matrix& placement,
               const LetterJudge& goes, ContentCuts& cuts, CutSequences& sequences,
               std::u32string& removed);

}  // namespace orvan::redact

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

// By which a letter is judged: its outline, or all the room of its line.
enum class LetterBox { Ink, Loose };

// The letters that have to go.
struct MarkedLetters {
    LetterBox box = LetterBox::Ink;
    Boxes marks;
};

// Takes the letters under marks out of the texts, and adds them to `removed` as far as their font
// tells what they are. `placement` leads from the content to the page.
void cut_texts(const pdfobj::PagePainting& painting, const Matrix& placement,
               const MarkedLetters& letters, ContentCuts& cuts, CutSequences& sequences,
               std::u32string& removed);

}  // namespace orvan::redact

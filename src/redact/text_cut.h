#pragma once

#include <optional>
#include <string>
#include <vector>

#include "base/geometry.h"
#include "content_traces.h"
#include "pdfobj/page_painting.h"

namespace orvan::redact {

using Boxes = std::vector<Rect>;  // on the page

// More than touching: boxes that share an edge are apart.
bool overlaps(const Rect& rect, const Boxes& boxes);
bool lies_within(const Rect& rect, const Boxes& boxes);  // within a single one

// By which a letter is judged: its outline, or all the room of its line.
enum class LetterBox { Ink, Loose };

// The content without the letters under the marks, in whose place there is a gap. Everything else
// stays as it is written. `holder` is the page or the dictionary of the form that the content
// belongs to, `placement` leads from it to the page. None when no letter is under a mark. Throws
// PdfError when a text can't be cut without harm to others.
std::optional<std::string> cut_text(const pdfobj::Document& document, QPDFObjectHandle holder,
                                    const std::string& content, const Matrix& placement,
                                    const Boxes& marks, LetterBox letter_box,
                                    pdfobj::FontTable& fonts, CutSequences& sequences);

}  // namespace orvan::redact

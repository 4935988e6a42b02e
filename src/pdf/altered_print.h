#pragma once

#include "marked_page.h"
#include "page_view.h"

namespace orvan::pdf {

// Fields and notes alone on white paper, in the places of their page.
struct LoneLooks {
    LoneLooks(const PageView& view, PdfiumDocument& document, std::size_t page);

    Image picture;
    std::vector<morvel::PrintedLine> lines;
};

// A part of a page in pictures of one size. What it shows now tells only what is gone: what came
// can look harmless at any one size.
struct PrintedPart {
    Image seen = {};    // as it was signed
    Image before = {};  // the same without what may go
    Image below = {};   // and without all fields and notes that say something else now
    Image after = {};
    double scale = 0;                             // pixels for a point
    std::vector<std::uint8_t> print = {};         // of `before`, see Ink::print()
    std::vector<morvel::PrintedLine> lines = {};  // that are known from the page's text
    // On white, what viewers may paint for a later look, and what can be copied from it, whatever
    // its colours and effects are. Each kind takes away one of the colours, see `mark_of()`.
    Image marks = {};
};

// Red for what was not foreseen.
inline std::uint8_t& mark_of(const LaterPlace& place, Image& marks, const Pixel& pixel) {
    return colours_at(marks, pixel)[place.is_foreseen ? 1 : 0];
}

// Whether nothing is lost when a field no longer shows this: it only asked to be signed, or was a
// sum of nothing.
bool only_asks(const LaterPlace& place, const LoneLooks& former, double scale);

// Whether what came to these places takes away or rewrites what was printed on the page, or what
// the places showed themselves. People see the rest, as it is marked.
bool alters_print(std::span<const LaterPlace> places, const PrintedPart& page,
                  const LoneLooks& former, const LoneLooks& present);

}  // namespace orvan::pdf

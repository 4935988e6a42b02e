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

// Whether nothing is lost when a field no longer shows this: it only asked to be signed, or was a
// sum of nothing.
bool only_asks(const LaterPlace& place, const LoneLooks& former, double scale);

// Whether what came to one of these places takes away or rewrites what was printed there, or what
// the place showed itself.
bool alters_print(std::span<const LaterPlace> places, const morvel::PartOfPage& page,
                  const LoneLooks& former, const LoneLooks& present);

}  // namespace orvan::pdf

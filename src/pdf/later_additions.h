#pragma once

#include <string>
#include <vector>

#include "marked_page.h"
#include "seen_page.h"

namespace orvan::pdf {

// A page as it was signed and as it is now, to tell what came in between.
class LaterWords {
  public:
    LaterWords(PdfiumDocument& before, PdfiumDocument& after, std::size_t page);

    // Whether the page itself says there where to sign, apart from all other words.
    bool is_prompted(const LaterPlace& place) const;

    // What of these looks people can see.
    std::vector<morvel::LaterAddition> tell(const MarkedPage& marked);

  private:
    bool alters_print(const LaterPlace& place, const morvel::PixelBox& box, bool has_letters,
                      const SeenPage& former) const;

    std::size_t page_;
    pdfobj::PageFrame frame_;
    double scale_;  // in pixels for a point
    SeenPage before_, after_;
};

}  // namespace orvan::pdf

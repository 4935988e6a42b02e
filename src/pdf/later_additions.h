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

    // What these looks show, and where. They are told alike, whatever brought them.
    std::vector<morvel::LaterAddition> tell(const MarkedPage& marked);

  private:
    struct Line {
        morvel::PrintedLine letters;
        std::string text;  // as people read it
    };

    bool alters_print(const LaterPlace& place, const morvel::PixelBox& box, bool has_letters,
                      const SeenPage& former) const;

    // That the next words before and behind this place stand in, or else those above it. It can lie
    // within one: in the gap of a sentence.
    std::vector<std::string> lines_beside(const morvel::PixelBox& place, bool& is_within) const;

    // The printed one that these words seem to go on, as they stand right beside it; or null.
    const Line* line_that_goes_on_in(const morvel::PixelBox& words) const;

    std::size_t page_;
    pdfobj::PageFrame frame_;
    double scale_;  // in pixels for a point
    SeenPage before_, after_;
    std::vector<Line> lines_;  // that can be read
};

}  // namespace orvan::pdf

#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "base/boxes.h"
#include "pdf/pdfium_document.h"
#include "pdfobj/structure/page_frame.h"

namespace orvan::redact {

// A page in shades of grey, or in colours with its annotations.
struct DrawnPage {
    struct Look {
        double dots_per_inch = 0;
        double longest_side = 0;  // at most, in pixels
        bool has_colours = false;
    };
    DrawnPage(const pdf::Page& page, Look look);

    std::uint8_t at(int x, int y, int channel = 0) const {
        const auto row = static_cast<std::size_t>(y) * static_cast<std::size_t>(width);
        return pixels[(row + static_cast<std::size_t>(x)) * channels +
                      static_cast<std::size_t>(channel)];
    }

    int width = 1, height = 1;
    std::size_t channels = 1;
    std::vector<std::uint8_t> pixels;  // white when the page can't be drawn
};

// From then on the page shows none.
const pdf::Page& without_texts(const pdf::Page& page);

// A small one of what a page draws besides its texts: enough to see whether a line, a colour or a
// picture has gone.
class PagePicture {
  public:
    // Empty when the page can't be drawn. From then on it shows no texts.
    PagePicture(const pdf::Page& page, const pdfobj::PageFrame& frame);

    // Blackens what may differ.
    void hide(const Boxes& boxes);

    std::size_t size() const { return picture_.pixels.size(); }

    // Pixels that have visibly changed: more than shapes do that are drawn a little beside their
    // former place.
    std::size_t count_changes(const PagePicture& other) const;

  private:
    bool has_near(int x, int y, std::uint8_t value) const;

    pdfobj::PageFrame frame_;
    DrawnPage picture_;
};

}  // namespace orvan::redact

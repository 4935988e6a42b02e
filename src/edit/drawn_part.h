#pragma once

#include "base/page_values.h"
#include "pdf/pdfium_owners.h"

namespace orvan::edit {

inline constexpr int least_contrast = 24;  // of 255 shades, that people see

// How light the pixels in a part of a page are, drawn on white paper with all of its objects that
// are active.
class DrawnPart {
  public:
    DrawnPart(const pdf::Page& page, const NormRect& part);

    // Those in this place, row by row. At least one.
    Bytes shades_in(const NormRect& place) const;

    // A little more than this place: letters are drawn from whole pixels on, and a thin one may lie
    // beside its own.
    NormRect with_edges(const NormRect& place) const;

  private:
    // The last ones as well.
    struct Pixels {
        int left = 0, top = 0, right = 0, bottom = 0;
        int width() const { return right - left + 1; }
    };
    Pixels pixels_of(const NormRect& place) const;

    int width_ = 0;  // of the whole page
    int height_ = 0;
    Pixels part_;
    Bytes shades_;
};

}  // namespace orvan::edit

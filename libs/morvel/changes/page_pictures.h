#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <span>

#include "base/image.h"
#include "pdfobj/document.h"

namespace morvel {

// A page as people see it, with all that lies on it, in RGB.
struct PagePicture {
    orvan::Image image;
    double scale = 0;  // pixels for a point
};

struct PageView {
    std::uint64_t length = 0;  // of the file in the state that is wanted
    std::size_t page = 0;
    // Annotations that are drawn as solid boxes: nobody knows how others will see them.
    std::span<const orvan::pdfobj::ObjectId> solid;
};

// Draws a page; none when that cannot be done. Several threads may ask at a time.
using PagePainter = std::function<std::optional<PagePicture>(const PageView& view)>;

// Drawing pages takes a renderer, which this library has not.
using PainterOf = std::function<PagePainter(
    const orvan::SharedBytes& pdf, const std::optional<orvan::pdfobj::Password>& password)>;

// Whether letters, pictures or drawings of the first picture can no longer be made out in the
// second. What has come beside them does not matter, nor does a veil or a few strokes through which
// they can be read. Ruled lines, as those that people sign on, may go, and so may specks of dust.
bool hides_something(const PagePicture& before, const PagePicture& after);

}  // namespace morvel

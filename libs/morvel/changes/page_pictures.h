#pragma once

#include <cstdint>
#include <functional>
#include <optional>

#include "base/image.h"
#include "pdfobj/document.h"

namespace morvel {

// A page as people see it, with all that lies on it, in RGB.
struct PagePicture {
    orvan::Image image;
    double scale = 0;  // pixels for a point
};

// Draws a page of the state that the file was in when it ended after `length` bytes. None when that
// cannot be drawn.
using PagePainter =
    std::function<std::optional<PagePicture>(std::uint64_t length, std::size_t page)>;

// Drawing pages takes a renderer, which this library has not.
using PainterOf = std::function<PagePainter(
    const orvan::SharedBytes& pdf, const std::optional<orvan::pdfobj::Password>& password)>;

// Whether letters, pictures or drawings of the first picture can no longer be made out in the
// second. What has come beside them does not matter, nor does a veil or a few strokes through which
// they can be read. Ruled lines, as those that people sign on, may go, and so may specks of dust.
bool hides_something(const PagePicture& before, const PagePicture& after);

}  // namespace morvel

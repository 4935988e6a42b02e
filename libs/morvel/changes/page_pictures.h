#pragma once

#include <cstdint>
#include <functional>
#include <memory>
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

// An annotation that came after somebody had signed.
struct LaterLook {
    orvan::pdfobj::ObjectId annotation;
    bool is_certain = false;   // looks alike to everybody: on paper, under the mouse, elsewhere
    bool is_left_out = false;  // not drawn at all

    auto operator<=>(const LaterLook&) const = default;
};

struct PageView {
    std::uint64_t length = 0;  // of the file in the state that is wanted
    std::size_t page = 0;
    // Drawn so that they hide at least as much as in any other viewer: the uncertain ones as solid
    // boxes, and in the others the pictures that may not be readable everywhere.
    std::span<const LaterLook> later;
};

// Draws a page; null when that cannot be done. Several threads may ask at a time.
using PagePainter = std::function<std::shared_ptr<const PagePicture>(const PageView& view)>;

// Drawing pages takes a renderer, which this library has not.
using PainterOf = std::function<PagePainter(
    const orvan::SharedBytes& pdf, const std::optional<orvan::pdfobj::Password>& password)>;

// Whether letters, pictures or drawings of the first picture can no longer be made out in the
// second. What has come beside them does not matter, nor does a veil or a few strokes through which
// they can be read. Ruled lines, as those that people sign on, may go, and so may specks of dust.
bool hides_something(const PagePicture& before, const PagePicture& after);

// Whether something in the second picture, of the same size, touches a word, number or drawing of
// the first, or stands so near in its line that it is read with it: "100" reads "1000", "1.00" or
// "400", or is struck out.
bool adds_to_words(const PagePicture& before, const PagePicture& after);

}  // namespace morvel

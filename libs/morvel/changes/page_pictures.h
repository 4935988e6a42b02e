#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <span>

#include "base/image.h"
#include "pdfobj/document.h"

namespace morvel {

// A part of a page's picture, in pixels of which so many stand for a unit of the page.
struct PicturePart {
    std::int32_t left = 0, top = 0, width = 0, height = 0;
    float scale = 0;
};

struct PagePicture {
    orvan::Image image;  // in RGB
    double scale = 0;    // pixels for a point
    PicturePart part;    // of the page's whole picture
};

// An annotation that came after somebody had signed, or that was filled in.
struct LaterLook {
    orvan::pdfobj::ObjectId annotation;
    // Stands where the signer saw a field for it, or is a comment that he allows: it may cross and
    // join words, but not hide them. All else has to keep away from them.
    bool is_foreseen = false;

    auto operator<=>(const LaterLook&) const = default;
};

struct PageView {
    std::uint64_t length = 0;  // of the file in the state that is wanted
    std::size_t page = 0;
    std::span<const LaterLook> later;
    // The page without the later looks, or else only what these mark: see MarkColour. That picture
    // is no larger than it has to be to judge them.
    bool shows_marks = false;
    std::optional<PicturePart> part = {};  // all of the page when there is none
};

// What viewers may paint for a look, and what can be copied from it, is marked in full, whatever
// its colours and effects are. Each kind takes away one of the colours of white paper.
enum class MarkColour : std::uint8_t {
    Unforeseen,  // red
    Foreseen,    // green
    Box,         // blue: the places of foreseen fields, and of all that stood there before
};

// Draws a page; null when that cannot be done. Several threads may ask at a time.
using PagePainter = std::function<std::shared_ptr<const PagePicture>(const PageView& view)>;

// Drawing pages takes a renderer, which this library has not.
using PainterOf = std::function<PagePainter(
    const orvan::SharedBytes& pdf, const std::optional<orvan::pdfobj::Password>& password)>;

enum class Harm : std::uint8_t {
    None,
    Added,    // something new on blank paper
    Touched,  // a line, something faint or somebody's box; or it joins words where it was foreseen
    Changed,  // words, numbers or drawings
};

// What these marks do to what stood on the same part of the page.
Harm harm_done(const PagePicture& before, const PagePicture& marks);

}  // namespace morvel

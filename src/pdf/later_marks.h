#pragma once

#include "base/geometry.h"
#include "morvel/changes/page_pictures.h"

namespace orvan::pdf {

struct LaterMark {
    QPDFObjectHandle annotation;
    morvel::MarkColour colour;
    std::optional<Rect> other_place = {};  // in which some viewers show it
};

// Leaves nothing on the page but what these annotations may paint. False when nobody can tell
// what all viewers make of them, or where.
bool show_only_marks(const pdfobj::Document& document, QPDFObjectHandle page,
                     std::span<const LaterMark> marks);

}  // namespace orvan::pdf

#pragma once

#include "pdfobj/document.h"
#include "pdfobj/structure/page_frame.h"

namespace orvan::annotate {

struct PicturePlace {
    Rect box;  // on the page, which the picture fills before it is turned about the middle
    int page_quarter_turns = 0;
    double angle = 0;  // in degrees, counter-clockwise as the page is shown
};

struct PlacedPicture {
    Rect rect;  // all that a turned picture covers
    QPDFObjectHandle form;
};

// A form with the picture out of this file. Throws ImageError.
PlacedPicture place_picture(const pdfobj::Document& document, ByteView file,
                            const PicturePlace& place, float opacity);

}  // namespace orvan::annotate

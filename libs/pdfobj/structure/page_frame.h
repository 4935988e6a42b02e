#pragma once

#include "../document.h"
#include "base/geometry.h"
#include "base/page_values.h"

namespace orvan::pdfobj {

// What a NormRect is a fraction of. It is not the same for everything that stands on a page:
//  - text, drawings, redaction marks and signatures: the visible box as displayed;
//  - comments and form fields: the media box as displayed;
//  - links and crops: the media box without the page's rotation.
struct PageFrame {
    Rect box;
    int quarter_turns = 0;  // clockwise, 0 to 3
};

PageFrame displayed_visible_frame(QPDFObjectHandle page);
PageFrame displayed_media_frame(QPDFObjectHandle page);
PageFrame media_frame(QPDFObjectHandle page);

// Each the other's inverse, but for the order of corners. Nothing is cut off at the frame's edges.
NormRect pdf_rect_to_norm(const PageFrame& frame, const Rect& rect);
Rect norm_rect_to_pdf(const PageFrame& frame, const NormRect& rect);

QPDFObjectHandle rect_array_object(const Rect& rect);

}  // namespace orvan::pdfobj

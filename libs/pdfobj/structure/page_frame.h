#pragma once

#include "../glance.h"
#include "base/geometry.h"
#include "base/page_values.h"

namespace orvan::pdfobj {

// A part of a page as people see it: cut out, and turned with the page. What a NormRect is a
// fraction of is not the same for everything that stands on a page:
//  - text, drawings, redaction marks and signatures: the visible box as displayed;
//  - comments and form fields: the media box as displayed;
//  - links and crops: the media box without the page's rotation.
struct PageFrame {
    Rect box;               // in the page's own coordinates
    int quarter_turns = 0;  // clockwise, 0 to 3

    // As displayed.
    double width() const { return quarter_turns % 2 == 1 ? box.height() : box.width(); }
    double height() const { return quarter_turns % 2 == 1 ? box.width() : box.height(); }

    // From points, counted from the lower left corner as displayed, to the page's own coordinates.
    Matrix to_page() const;
};

PageFrame displayed_visible_frame(const Glance& page);
PageFrame displayed_media_frame(const Glance& page);
PageFrame media_frame(const Glance& page);

// Each the other's inverse, but for the order of corners. Nothing is cut off at the frame's edges.
NormRect pdf_rect_to_norm(const PageFrame& frame, const Rect& rect);
Rect norm_rect_to_pdf(const PageFrame& frame, const NormRect& rect);

// Begins the content of an appearance that is to stand upright in its frame: "0 1 -1 0 40.000 0 cm
// ". Empty where nothing is turned.
std::string upright_operation(const PageFrame& frame);

QPDFObjectHandle rect_array_object(const Rect& rect);
QPDFObjectHandle number_array(const std::vector<double>& numbers);

}  // namespace orvan::pdfobj

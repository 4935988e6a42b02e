#pragma once

#include <optional>
#include <qpdf/QPDFObjectHandle.hh>
#include <vector>

#include "base/geometry.h"

namespace orvan::pdfobj {

// Where annotations are on their page, in the page's own coordinates.

struct PlacedAnnotation {
    int position = 0;  // in the page's list
    QPDFObjectHandle object;
    Rect place;
};
// Those that have a place.
std::vector<PlacedAnnotation> placed_annotations(QPDFObjectHandle page);

// Those of a list that are numbers.
std::vector<double> numbers_in(QPDFObjectHandle list);

// The upright rectangles around the quadrilaterals of /QuadPoints: one for each line of marked
// words.
std::vector<Rect> read_quads(QPDFObjectHandle quad_points);

// The ends of a line, the points of each stroke of a pen or of an ellipse, or the corners of a
// picture or text that is turned, as x y x y ...; empty for what is drawn otherwise.
std::vector<std::vector<double>> read_strokes(QPDFObjectHandle annotation);

// All that viewers may paint on who draw the annotation themselves, as it has no appearance; none
// for one without a place.
std::optional<Rect> room_without_appearance(QPDFObjectHandle annotation);

// The annotation's rectangle around these areas, and a quadrilateral for each of them where it is
// to have some.
void set_areas(QPDFObjectHandle annotation, const std::vector<Rect>& areas, bool with_quads);

// Moves the points that it is drawn by, but not its rectangle.
void move_points(QPDFObjectHandle annotation, Point by);

}  // namespace orvan::pdfobj

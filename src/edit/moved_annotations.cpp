/*
 * Shifts the annotations of a page by rewriting their coordinates in the PDF objects, and tells
 * whether a form field stands in a given area. The caller's function gives the shift for each
 * annotation from its normalised rectangle, and the lists of points it carries beside the
 * rectangle get the same shift. Both functions pass over entries without a readable rectangle.
 */
#include "moved_annotations.h"

#include "base/numbers.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/structure/page_frame.h"

namespace orvan::edit {

namespace {

// A list of x and y in turn.
void move_points(QPDFObjectHandle points, Point by) {
    if (!points.isArray()) return;
    // Even places hold x and odd ones y: moved by {5, -12}, 100 700 becomes 105 688. What is not a
    // number stays but still counts, which keeps the pairs in step.
    for (int i = 0; i < points.getArrayNItems(); ++i) {
        const std::optional<double> number = pdfobj::number_of(points.getArrayItem(i));
        if (!number) continue;
        const double moved = *number + (i % 2 == 0 ? by.x : by.y);
        points.setArrayItem(i, QPDFObjectHandle::newReal(pdf_real(moved)));
    }
}

}  // namespace

void move_annotations(QPDFObjectHandle page, const std::unordered_set<int>& left_out,
                      const ShiftOfAnnotation& shift_of) {
    QPDFObjectHandle annotations = page.getKey("/Annots");
    for (int i = 0; annotations.isArray() && i < annotations.getArrayNItems(); ++i) {
        QPDFObjectHandle annotation = annotations.getArrayItem(i);
        if (!annotation.isDictionary() || left_out.contains(i)) continue;
        const std::optional<Rect> stored = pdfobj::read_rect(annotation.getKey("/Rect"));
        if (!stored) continue;
        const Rect place = stored->normalised();
        const Point by = shift_of(annotation, place);
        if (by.x == 0 && by.y == 0) continue;
        const Rect moved{place.left + by.x, place.bottom + by.y, place.right + by.x,
                         place.top + by.y};
        annotation.replaceKey("/Rect", pdfobj::rect_array_object(moved));
        for (const char* key : {"/QuadPoints", "/L", "/Vertices", "/CL"}) {
            if (!annotation.hasKey(key)) continue;
            // The list may be an object that other annotations share, and qpdf handles point to
            // one underlying array, so a copy is changed.
            annotation.replaceKey(key, annotation.getKey(key).shallowCopy());
            move_points(annotation.getKey(key), by);
        }
        QPDFObjectHandle strokes = annotation.getKey("/InkList");
        if (!strokes.isArray()) continue;
        for (QPDFObjectHandle stroke : strokes.getArrayAsVector())
            move_points(stroke, by);
    }
}

bool has_field_in(QPDFObjectHandle page, const Rect& place, const Matrix& turn) {
    QPDFObjectHandle annotations = page.getKey("/Annots");
    for (int i = 0; annotations.isArray() && i < annotations.getArrayNItems(); ++i) {
        QPDFObjectHandle annotation = annotations.getArrayItem(i);
        if (!annotation.isDictionary() || !annotation.getKey("/Subtype").isNameAndEquals("/Widget"))
            continue;
        const std::optional<Rect> stored = pdfobj::read_rect(annotation.getKey("/Rect"));
        if (!stored) continue;
        const Rect field = turn.bounds(stored->normalised());
        const Point middle{(field.left + field.right) / 2, (field.bottom + field.top) / 2};
        // The middle decides, and strictly inside: a field that merely reaches into `place` does
        // not count.
        if (middle.x > place.left && middle.x < place.right && middle.y > place.bottom &&
            middle.y < place.top)
            return true;
    }
    return false;
}

}  // namespace orvan::edit

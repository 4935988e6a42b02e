/*
 * Reads the rectangles and point lists of annotations as plain numbers, and writes them anew when
 * areas are set or points move. Lists are read through numbers_in, which passes over whatever is
 * no number, so the functions behind it check lengths before they take pairs or groups of eight.
 * Malformed lists thus give fewer shapes instead of errors. Nothing is kept between calls: each
 * works on the page or annotation it is given.
 */
#include "annotation_places.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "../page_tree.h"
#include "../resources.h"
#include "base/numbers.h"
#include "dictionary_parts.h"
#include "page_frame.h"

namespace orvan::pdfobj {

namespace {

// Shared by room_without_appearance and move_points, so that both know the same points. /InkList
// holds a list for each stroke, the others plain numbers.
constexpr const char* lists_of_points[] = {"/QuadPoints", "/InkList", "/L", "/Vertices", "/CL"};

// Coordinates x y x y ..., or lists of them.
QPDFObjectHandle moved(QPDFObjectHandle points, Point by, int depth = 0) {
    QPDFObjectHandle out = QPDFObjectHandle::newArray();
    for (int i = 0; i < points.getArrayNItems(); ++i) {
        QPDFObjectHandle item = points.getArrayItem(i);
        if (const std::optional<double> number = number_of(item)) {
            // Even places are x and odd ones y: moved by (10, 5), [100 200] becomes [110 205].
            // Items that are no numbers are kept, so the count stays right.
            const double sum = *number + (i % 2 == 0 ? by.x : by.y);
            item = QPDFObjectHandle::newReal(pdf_real(static_cast<float>(sum)));
        } else if (item.isArray() && depth == 0) {
            // One level is enough for /InkList. Deeper lists are taken over as they are, which
            // also ends the descent for an array that contains itself.
            item = moved(item, by, depth + 1);
        }
        out.appendItem(item);
    }
    return out;
}

std::vector<double> points_of_ellipse(const Rect& place) {
    constexpr int count = 48;
    std::vector<double> points;
    // The last step repeats the first point to close the outline, which makes 49 points or 98
    // numbers.
    for (int i = 0; i <= count; ++i) {
        const double angle = 2 * std::numbers::pi * i / count;
        // (1 + cos) / 2 runs from 0 to 1, so the curve touches the sides of the place: with left
        // 10 and width 40, angle 0 gives x = 50 and half a turn gives x = 10.
        points.push_back(place.left + place.width() * (1 + std::cos(angle)) / 2);
        points.push_back(place.bottom + place.height() * (1 + std::sin(angle)) / 2);
    }
    return points;
}

// Of what fills its place, unless it stands upright there: then that tells them.
std::vector<double> corners_of_turned(QPDFObjectHandle annotation, const Rect& place) {
    QPDFObjectHandle form = entry_of(annotation.getKey("/AP"), "/N");
    if (!form.isStream()) return {};
    const std::optional<Rect> box = read_rect(form.getDict().getKey("/BBox"));
    const Matrix matrix = matrix_of(form.getDict().getKey("/Matrix"));
    // Both products vanish for quarter turns, whatever the scale. At 45 degrees without scaling
    // each is 0.5 in size, and the sum of 1 is far above the tolerance for rounding.
    const bool is_upright = std::abs(matrix.a * matrix.b) + std::abs(matrix.c * matrix.d) < 1e-6;
    if (!box || is_upright) return {};
    const Rect drawn = matrix.bounds(*box);
    // The width and height are divisors below.
    if (drawn.width() <= 0 || drawn.height() <= 0) return {};
    std::vector<double> corners;
    for (const Point& corner :
         {Point{box->left, box->bottom}, Point{box->right, box->bottom},
          Point{box->right, box->top}, Point{box->left, box->top}, Point{box->left, box->bottom}}) {
        const Point seen = matrix.apply(corner);
        // Viewers fit the bounds of the turned box into /Rect, so the corners are scaled the same
        // way. A box of 10 by 10 turned by 45 degrees has bounds 14.14 wide; its corner 7.07 from
        // their left side lands in the middle, at x = 125 for a place with left 100 and width 50.
        corners.push_back(place.left + (seen.x - drawn.left) * place.width() / drawn.width());
        corners.push_back(place.bottom + (seen.y - drawn.bottom) * place.height() / drawn.height());
    }
    return corners;
}

}  // namespace

std::vector<PlacedAnnotation> placed_annotations(QPDFObjectHandle page) {
    QPDFObjectHandle list = page.getKey("/Annots");
    std::vector<PlacedAnnotation> found;
    for (int i = 0; list.isArray() && i < list.getArrayNItems(); ++i) {
        QPDFObjectHandle annotation = list.getArrayItem(i);
        // Entries passed over still count, so the position remains an index into /Annots: in
        // [null, A], A has position 1.
        if (!annotation.isDictionary()) continue;
        if (const std::optional<Rect> place = read_rect(annotation.getKey("/Rect")))
            found.push_back({i, annotation, place->normalised()});
    }
    return found;
}

std::vector<double> numbers_in(QPDFObjectHandle list) {
    std::vector<double> numbers;
    for (int i = 0; list.isArray() && i < list.getArrayNItems(); ++i) {
        if (const auto number = number_of(list.getArrayItem(i))) numbers.push_back(*number);
    }
    return numbers;
}

std::vector<Rect> read_quads(QPDFObjectHandle quad_points) {
    const std::vector<double> numbers = numbers_in(quad_points);
    std::vector<Rect> quads;
    // An incomplete group at the end is dropped: 20 numbers give two rectangles.
    for (std::size_t i = 0; i + 8 <= numbers.size(); i += 8) {
        const double* n = &numbers[i];
        // Taking the least and greatest of all four corners makes their order irrelevant, which
        // differs between files.
        const auto [left, right] = std::minmax({n[0], n[2], n[4], n[6]});
        const auto [bottom, top] = std::minmax({n[1], n[3], n[5], n[7]});
        quads.push_back({left, bottom, right, top});
    }
    return quads;
}

std::vector<std::vector<double>> read_strokes(QPDFObjectHandle annotation) {
    std::vector<std::vector<double>> strokes;
    const std::optional<Rect> stated = read_rect(annotation.getKey("/Rect"));
    const Rect place = stated.value_or(Rect()).normalised();
    if (annotation.getKey("/Subtype").isNameAndEquals("/Line")) {
        strokes.push_back(numbers_in(annotation.getKey("/L")));
    } else if (annotation.getKey("/Subtype").isNameAndEquals("/Ink")) {
        QPDFObjectHandle list = annotation.getKey("/InkList");
        for (int i = 0; list.isArray() && i < list.getArrayNItems(); ++i)
            strokes.push_back(numbers_in(list.getArrayItem(i)));
    }
    if (annotation.getKey("/Subtype").isNameAndEquals("/Circle"))
        strokes.push_back(points_of_ellipse(place));
    if (annotation.getKey("/Subtype").isNameAndEquals("/Stamp"))
        strokes.push_back(corners_of_turned(annotation, place));
    // Less than two points make no stroke. This also removes the empty lists that come from
    // upright stamps and from annotations without usable points.
    std::erase_if(strokes, [](const auto& points) { return points.size() < 4; });
    return strokes;
}

std::optional<Rect> room_without_appearance(QPDFObjectHandle annotation) {
    const std::optional<Rect> place = read_rect(annotation.getKey("/Rect"));
    if (!place) return std::nullopt;
    Rect room = place->normalised();
    for (const char* key : lists_of_points) {
        QPDFObjectHandle points = annotation.getKey(key);
        // The first item decides whether this is a list of lists. A plain list is wrapped into one
        // below so that the same loop serves both, and a missing key yields no numbers there.
        const bool is_nested =
            points.isArray() && points.getArrayNItems() > 0 && points.getArrayItem(0).isArray();
        for (QPDFObjectHandle list :
             is_nested ? points.getArrayAsVector() : std::vector<QPDFObjectHandle>{points}) {
            const std::vector<double> numbers = numbers_in(list);
            // An x without its y at the end is left out.
            for (std::size_t i = 0; i + 2 <= numbers.size(); i += 2) {
                room = {std::min(room.left, numbers[i]), std::min(room.bottom, numbers[i + 1]),
                        std::max(room.right, numbers[i]), std::max(room.top, numbers[i + 1])};
            }
        }
    }
    // Arrows are as large as their line is wide; others lead to a line, or have a text on it.
    constexpr double arrow_size = 6;
    const auto number = [](QPDFObjectHandle value, double otherwise) {
        return std::abs(number_of(value).value_or(otherwise));
    };
    double margin = 0;
    if (annotation.hasKey("/LE")) margin = arrow_size;
    // Without /LE the margin is still 0 here, so the line width adds nothing. The lengths of
    // leader lines are added after this, by size alone, as a negative one leads to the other side:
    // /LE with a width of 2 and /LL of -10 gives 6 * 2 + 10 = 22 on each side.
    margin *= number(annotation.getKey("/BS").getKeyIfDict("/W"), 1);
    for (const char* key : {"/LL", "/LLE", "/LLO"})
        margin += number(annotation.getKey(key), 0);
    return Rect{room.left - margin, room.bottom - margin, room.right + margin, room.top + margin};
}

void set_areas(QPDFObjectHandle annotation, const std::vector<Rect>& areas, bool with_quads) {
    // There must be at least one area, as at() throws for an empty list. Starting from an empty
    // rectangle instead would draw the page's origin into the result.
    Rect around = areas.at(0);
    QPDFObjectHandle points = QPDFObjectHandle::newArray();
    for (const Rect& area : areas) {
        around = united(around, area);
        // Corners go row by row, top left, top right, bottom left, bottom right, as common viewers
        // write them, and not around the outline. Left 10, bottom 20, right 50 and top 30 become
        // 10 30 50 30 10 20 50 20.
        for (const double number : {area.left, area.top, area.right, area.top, area.left,
                                    area.bottom, area.right, area.bottom})
            points.appendItem(QPDFObjectHandle::newReal(pdf_real(number)));
    }
    annotation.replaceKey("/Rect", rect_array_object(around));
    if (with_quads) annotation.replaceKey("/QuadPoints", points);
}

void move_points(QPDFObjectHandle annotation, Point by) {
    for (const char* key : lists_of_points) {
        QPDFObjectHandle points = annotation.getKey(key);
        // The moved points form a new array, so another annotation that shares the old one stays
        // where it is.
        if (points.isArray()) annotation.replaceKey(key, moved(points, by));
    }
}

}  // namespace orvan::pdfobj

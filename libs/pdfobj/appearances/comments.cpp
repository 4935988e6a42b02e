/*
 * Judges from an annotation's dictionary alone whether viewers can be expected to show it alike.
 * has_usual_look splits on /AP: with a look, the entries that place the annotation must be there
 * too; without one, its kind must be among those that readers draw themselves. Highlights are held
 * to both tests and must have a light colour as well. Nothing is changed and no page is read.
 */
#include "comments.h"

#include <algorithm>
#include <map>
#include <vector>

#include "../page_tree.h"
#include "../structure/annotation_places.h"
#include "base/word_list.h"

namespace orvan::pdfobj {

namespace {

// As the eye weighs colours: black print can be read through it. False for unusual colours.
bool is_light(const std::vector<double>& colour) {
    // Components count as gray, RGB or CMYK by their number. Yellow 1 1 0 gives 0.3 + 0.59 = 0.89
    // and is light; blue 0 0 1 gives 0.11 and is not. An empty colour is not light.
    constexpr double darkest = 0.25;
    if (colour.size() == 1) return colour[0] >= darkest;
    if (colour.size() == 3) return 0.3 * colour[0] + 0.59 * colour[1] + 0.11 * colour[2] >= darkest;
    return colour.size() == 4 &&
           (1 - colour[3]) * (1 - 0.3 * colour[0] - 0.59 * colour[1] - 0.11 * colour[2]) >= darkest;
}

// Markers and the signs of notes, which every reader draws where it finds none. Some cut off what
// lies outside of the frame.
bool is_known_without_look(QPDFObjectHandle annotation) {
    const std::string kind = annotation.getKey("/Subtype").unparseResolved();
    const auto frame = read_rect(annotation.getKey("/Rect"));
    return kind == "/Text" ||
           (has_word("/Highlight /Underline /Squiggly /StrikeOut", kind) && frame &&
            std::ranges::all_of(read_quads(annotation.getKey("/QuadPoints")),
                                [&](const Rect& quad) {
                                    // A frame from 100 to 200 still takes an area from 98 to 202.
                                    constexpr double rounding = 2;
                                    // The corners of /Rect may come in either order, but the
                                    // comparisons need left below right.
                                    const Rect whole = frame->normalised();
                                    return quad.left >= whole.left - rounding &&
                                           quad.right <= whole.right + rounding &&
                                           quad.bottom >= whole.bottom - rounding &&
                                           quad.top <= whole.top + rounding;
                                }));
}

// Some readers leave out what lacks these, whatever its look is, and mark the words themselves.
bool is_shown_by_look(QPDFObjectHandle annotation) {
    static const std::map<std::string, const char*> places{{"/Highlight", "/QuadPoints"},
                                                           {"/Underline", "/QuadPoints"},
                                                           {"/Squiggly", "/QuadPoints"},
                                                           {"/StrikeOut", "/QuadPoints"},
                                                           {"/Polygon", "/Vertices"},
                                                           {"/PolyLine", "/Vertices"},
                                                           {"/Line", "/L"},
                                                           {"/Ink", "/InkList"}};
    const auto known = places.find(annotation.getKey("/Subtype").unparseResolved());
    // Kinds that are not in the table, such as /Text, need nothing beside their look.
    if (known == places.end()) return true;
    QPDFObjectHandle place = annotation.getKey(known->second);
    return place.isArray() && place.getArrayNItems() > 0 &&
           (known->first != "/Highlight" ||
            (is_marker(annotation) && is_known_without_look(annotation)));
}

}  // namespace

bool is_marker(QPDFObjectHandle annotation) {
    std::vector<double> colour;
    QPDFObjectHandle parts = annotation.getKey("/C");
    // Without an array the colour stays empty, which is_light refuses. A part that is no number
    // counts as 0, so that the number of components still tells the colour space.
    for (int i = 0; parts.isArray() && i < parts.getArrayNItems(); ++i)
        colour.push_back(number_of(parts.getArrayItem(i)).value_or(0));
    return annotation.getKey("/Subtype").isNameAndEquals("/Highlight") && is_light(colour);
}

bool has_usual_look(QPDFObjectHandle annotation) {
    return annotation.hasKey("/AP") ? is_shown_by_look(annotation)
                                    : is_known_without_look(annotation);
}

}  // namespace orvan::pdfobj

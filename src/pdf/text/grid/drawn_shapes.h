#pragma once

#include <functional>
#include <vector>

#include "base/geometry.h"
#include "pdf/pdfium_owners.h"

namespace orvan::pdf {

// What is drawn on a page between its texts and parts them.
struct DrawnShapes {
    std::vector<Rect> rules;   // lines, upright and level
    std::vector<Rect> frames;  // upright rectangles of which the border is drawn, without its width
    std::vector<Rect> pictures;
    std::vector<Rect> areas;  // filled with a colour that can be told from the paper
    // What texts stand on. Areas of one colour that make a larger one are one: nobody sees the
    // borders between them.
    std::vector<Rect> grounds;
    std::vector<Rect> drawings;  // around curves and slanting lines

    // As they lie when the page is turned by a right angle.
    DrawnShapes turned(const Matrix& turn) const;

    // Some programs draw level lines cell by cell: each of these is one.
    std::vector<Rect> whole_rules() const;
};

// From where to where something reaches, across the page or down.
struct Extent {
    double begin = 0;
    double end = 0;
};

inline constexpr double thickest_rule = 2;
inline constexpr double shortest_rule = 6;

DrawnShapes read_drawn_shapes(const Page& page);

// Charts and other figures, with all that is drawn in them: they have curves or slanting lines.
std::vector<Rect> find_figures(const DrawnShapes& shapes);

// Makes one of those that belong together: the rectangle around them. None where there are
// thousands.
std::vector<Rect> joined_areas(const std::vector<Rect>& places,
                               const std::function<bool(const Rect&, const Rect&)>& are_one);
// Of those that stand no further apart than this.
std::vector<Rect> joined_areas(const std::vector<Rect>& places, double gap);

}  // namespace orvan::pdf

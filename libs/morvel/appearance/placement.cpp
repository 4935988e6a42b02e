/*
 * Converts lengths to points, 72 to the inch, and placements to rectangle corners in the page's
 * user space. Corners given directly pass through unchanged and unsorted.
 */
#include "placement.h"

namespace morvel {

float Length::points() const {
    switch (unit) {
        case LengthUnit::Pt:
            return value;
        case LengthUnit::Mm:
            return value * 72.0f / 25.4f;
        case LengthUnit::Cm:
            return value * 72.0f / 2.54f;
        case LengthUnit::In:
            break;
    }
    return value * 72.0f;
}

std::array<float, 4> placement_to_rect(const Placement& placement, float page_height) {
    if (const auto* rect = std::get_if<RectPlacement>(&placement)) {
        return {rect->x1, rect->y1, rect->x2, rect->y2};
    }
    const auto& box = std::get<BoxPlacement>(placement);
    const float x = box.x.points();
    // User space counts y upwards: on a page 842 high, y 100 and height 50 give 692 to 742.
    const float top = page_height - box.y.points();
    return {x, top - box.height.points(), x + box.width.points(), top};
}

}  // namespace morvel

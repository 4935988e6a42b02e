/*
 * Compares rectangles with lists of boxes, where y grows upwards. An empty list gives false in
 * both tests.
 */
#include "boxes.h"

#include <algorithm>

namespace orvan {

bool overlaps(const Rect& rect, const Boxes& boxes) {
    return std::any_of(boxes.begin(), boxes.end(), [&](const Rect& box) {
        return rect.left < box.right && rect.right > box.left && rect.bottom < box.top &&
               rect.top > box.bottom;
    });
}

bool lies_within(const Rect& rect, const Boxes& boxes) {
    // A rectangle that spans two adjoining boxes is in neither, even if they cover it together.
    return std::any_of(boxes.begin(), boxes.end(), [&](const Rect& box) {
        return rect.left >= box.left && rect.right <= box.right && rect.bottom >= box.bottom &&
               rect.top <= box.top;
    });
}

Boxes margins_of(const Rect& box, double room_across, double room_up) {
    constexpr double far = 1e6;
    const double left = box.left - room_across, right = box.right + room_across;
    const double bottom = box.bottom - room_up, top = box.top + room_up;
    // Left and right strips take the full height, the other two only the width between them, so
    // none overlap.
    return {{-far, -far, left, far},
            {right, -far, far, far},
            {left, -far, right, bottom},
            {left, top, right, far}};
}

}  // namespace orvan

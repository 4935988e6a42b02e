#include "joined_areas.h"

#include "pdf/text/page_model.h"

namespace orvan::pdf {

std::vector<Rect> joined_areas(const std::vector<Rect>& places, double gap) {
    std::vector<Rect> joined;
    for (Rect place : places) {
        // It may join several that were told apart so far.
        for (std::size_t i = 0; i < joined.size();) {
            const Rect shared = joined[i].intersected(place);
            if (shared.width() > -gap && shared.height() > -gap) {
                place = united(place, joined[i]);
                joined.erase(joined.begin() + static_cast<std::ptrdiff_t>(i));
                i = 0;
            } else {
                ++i;
            }
        }
        joined.push_back(place);
    }
    return joined;
}

}  // namespace orvan::pdf

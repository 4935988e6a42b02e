/*
 * Merges rectangles into the ones around them, one place at a time, until no two left are one by
 * the caller's test; the version with a gap only supplies such a test.
 */
#include "joined_areas.h"

#include "pdf/text/page_model.h"

namespace orvan::pdf {

std::vector<Rect> joined_areas(const std::vector<Rect>& places,
                               const std::function<bool(const Rect&, const Rect&)>& are_one) {
    constexpr std::size_t most = 3000;  // beyond this the whole page is one drawing
    if (places.size() > most) return {};
    std::vector<Rect> joined;
    for (Rect place : places) {
        // It may join several that were told apart so far.
        for (std::size_t i = 0; i < joined.size();) {
            if (are_one(joined[i], place)) {
                place = united(place, joined[i]);
                joined.erase(joined.begin() + static_cast<std::ptrdiff_t>(i));
                // The grown rectangle may now reach some that were passed before, so all are tried
                // again.
                i = 0;
            } else {
                ++i;
            }
        }
        joined.push_back(place);
    }
    return joined;
}

std::vector<Rect> joined_areas(const std::vector<Rect>& places, double gap) {
    return joined_areas(places, [gap](const Rect& a, const Rect& b) {
        // Rectangles that stand apart share a negative width or height: 3 apart with a gap of 5
        // gives -3 > -5, which joins them, while exactly 5 apart does not.
        const Rect shared = a.intersected(b);
        return shared.width() > -gap && shared.height() > -gap;
    });
}

}  // namespace orvan::pdf

#include <algorithm>
#include <cmath>
#include <map>
#include <string>
#include <utility>

#include "pdf/text/paragraphs/paragraphs.h"

namespace orvan::pdf {

std::vector<PlacedText> without_repeats(std::vector<PlacedText> texts) {
    // Of the type's size. The narrowest letters are twice as wide, so that "ll" stays two.
    constexpr double farthest = 0.12;
    std::vector<PlacedText> kept;
    // By what they say and where they begin.
    std::multimap<std::pair<std::u32string, double>, std::size_t> places;
    for (PlacedText& text : texts) {
        const double reach = farthest * text.room.height();
        const double left = text.room.left;
        const auto end = places.upper_bound({text.text, left + reach});
        const auto first = std::find_if(
            places.lower_bound({text.text, left - reach}), end, [&](const auto& place) {
                const PlacedText& other = kept[place.second];
                return std::abs(other.room.bottom - text.room.bottom) <= reach;
            });
        if (first != end) {
            kept[first->second].repeats.push_back(text.id);
        } else {
            places.emplace(std::pair(text.text, left), kept.size());
            kept.push_back(std::move(text));
        }
    }
    return kept;
}

}  // namespace orvan::pdf

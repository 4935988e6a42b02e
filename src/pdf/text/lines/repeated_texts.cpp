#include <algorithm>
#include <cmath>
#include <map>
#include <string>
#include <utility>

#include "pdf/text/paragraphs/paragraphs.h"

namespace orvan::pdf {

namespace {

// Of the type's size. The narrowest letters are twice as wide, so that "ll" stays two.
constexpr double farthest = 0.12;

}  // namespace

std::vector<PlacedText> without_repeats(std::vector<PlacedText> texts) {
    std::vector<PlacedText> kept;
    // By what they say and where they begin.
    std::multimap<std::pair<std::size_t, double>, std::size_t> places;
    for (PlacedText& text : texts) {
        const double reach = farthest * text.bounds.height();
        const double left = text.bounds.left;
        const std::size_t words = std::hash<std::string>()(text.run.text);
        const auto end = places.upper_bound({words, left + reach});
        const auto first =
            std::find_if(places.lower_bound({words, left - reach}), end, [&](const auto& place) {
                const PlacedText& other = kept[place.second];
                return std::abs(other.bounds.bottom - text.bounds.bottom) <= reach &&
                       other.run.text == text.run.text;
            });
        if (first != end) {
            PlacedText& other = kept[first->second];
            other.repeats.push_back(text.id);
            other.is_before_blank |= text.is_before_blank;
        } else {
            places.emplace(std::pair(words, left), kept.size());
            kept.push_back(std::move(text));
        }
    }
    return kept;
}

}  // namespace orvan::pdf

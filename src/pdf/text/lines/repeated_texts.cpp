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
    std::multimap<std::pair<std::string, double>, std::size_t> places;  // by their left edges
    for (PlacedText& text : texts) {
        const double reach = farthest * text.bounds.height();
        const double left = text.bounds.left;
        const auto end = places.upper_bound({text.run.text, left + reach});
        const auto first =
            std::find_if(places.lower_bound({text.run.text, left - reach}), end, [&](auto& other) {
                return std::abs(kept[other.second].bounds.bottom - text.bounds.bottom) <= reach;
            });
        if (first != end) {
            PlacedText& other = kept[first->second];
            other.repeats.push_back(text.id);
            other.is_before_blank |= text.is_before_blank;
        } else {
            places.emplace(std::pair(text.run.text, left), kept.size());
            kept.push_back(std::move(text));
        }
    }
    return kept;
}

}  // namespace orvan::pdf

#include <cmath>
#include <string>
#include <unordered_map>

#include "pdf/text/paragraphs/paragraphs.h"

namespace orvan::pdf {

namespace {

// Of the type's size. The narrowest letters are twice as wide, so that "ll" stays two.
constexpr double farthest = 0.12;

// Texts by the square of the page that they begin in.
std::size_t square_key(const PlacedText& text, double column, double row) {
    const std::hash<double> hash;
    return std::hash<std::string>()(text.run.text) ^ hash(column) * 31 ^ hash(row) * 1009;
}

}  // namespace

std::vector<PlacedText> without_repeats(std::vector<PlacedText> texts) {
    std::vector<PlacedText> kept;
    std::unordered_map<std::size_t, std::size_t> by_square;
    for (PlacedText& text : texts) {
        const double reach = farthest * text.bounds.height();
        const double column = std::floor(text.bounds.left / reach);
        const double row = std::floor(text.bounds.bottom / reach);
        PlacedText* first = nullptr;
        for (int i = 0; i < 9 && !first; ++i) {
            const auto found =
                by_square.find(square_key(text, column + i % 3 - 1, row + i / 3 - 1));
            if (found == by_square.end()) continue;
            PlacedText& other = kept[found->second];
            const bool is_here = other.run.text == text.run.text &&
                                 std::abs(other.bounds.left - text.bounds.left) <= reach &&
                                 std::abs(other.bounds.bottom - text.bounds.bottom) <= reach;
            if (is_here) first = &other;
        }
        if (first) {
            first->repeats.push_back(text.id);
        } else {
            by_square.try_emplace(square_key(text, column, row), kept.size());
            kept.push_back(std::move(text));
        }
    }
    return kept;
}

}  // namespace orvan::pdf

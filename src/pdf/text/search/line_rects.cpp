/*
 * Merges the boxes of characters into one rectangle per line of text, and holds the rectangle
 * tests that go with this. Characters without a visible box are passed over; each other one opens
 * a rectangle or widens the last.
 */
#include "line_rects.h"

#include <algorithm>

#include "pdf/text/letters/folding.h"

namespace orvan::pdf {

NormRect united(const NormRect& a, const NormRect& b) {
    const float x = std::min(a.x, b.x), y = std::min(a.y, b.y);
    return rounded_place({x, y, std::max(a.x + a.width, b.x + b.width) - x,
                          std::max(a.y + a.height, b.y + b.height) - y});
}

bool overlap(const NormRect& a, const NormRect& b) {
    return a.x < b.x + b.width && b.x < a.x + a.width && a.y < b.y + b.height &&
           b.y < a.y + a.height;
}

bool are_level(const NormRect& a, const NormRect& b) {
    const float shared = std::min(a.y + a.height, b.y + b.height) - std::max(a.y, b.y);
    // Measured by the less tall box, so small print beside a large letter can still be level.
    return shared > same_line * std::min(a.height, b.height);
}

const NormRect* visible_box(const TextCharacter& character) {
    if (!character.box || is_white_space(character.code)) return nullptr;
    const NormRect& box = *character.box;
    return box.width > 0 && box.height > 0 ? &box : nullptr;
}

std::vector<NormRect> line_rects(const CharacterTable& table, std::size_t start, std::size_t end) {
    std::vector<NormRect> lines;
    bool begins_line = true;
    for (std::size_t i = start; i < end; ++i) {
        // Stays set over blanks and further breaks until a visible box comes, so an empty line
        // adds no rectangle. It starts out true, so back() has a rectangle to widen.
        begins_line |= table[i].code == U'\n';
        const NormRect* box = visible_box(table[i]);
        if (!box) continue;
        if (begins_line) {
            lines.push_back(*box);
        } else {
            lines.back() = united(lines.back(), *box);
        }
        begins_line = false;
    }
    return lines;
}

}  // namespace orvan::pdf

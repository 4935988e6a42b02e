#include "line_rects.h"

#include <algorithm>

#include "pdf/text/letters/folding.h"

namespace orvan::pdf {

namespace {

constexpr float epsilon = 1e-6F;

bool share_x(const NormRect& a, const NormRect& b) {
    return a.x + epsilon < b.x + b.width && b.x + epsilon < a.x + a.width;
}
bool share_y(const NormRect& a, const NormRect& b) {
    return a.y + epsilon < b.y + b.height && b.y + epsilon < a.y + a.height;
}

}  // namespace

NormRect united(const NormRect& a, const NormRect& b) {
    const float x = std::min(a.x, b.x), y = std::min(a.y, b.y);
    return rounded_place({x, y, std::max(a.x + a.width, b.x + b.width) - x,
                          std::max(a.y + a.height, b.y + b.height) - y});
}

bool overlap(const NormRect& a, const NormRect& b) {
    return a.x < b.x + b.width && b.x < a.x + a.width && a.y < b.y + b.height &&
           b.y < a.y + a.height;
}

const NormRect* visible_box(const TextCharacter& character) {
    if (!character.box || is_white_space(character.code)) return nullptr;
    const NormRect& box = *character.box;
    return box.width > 0 && box.height > 0 ? &box : nullptr;
}

LineRects::LineRects(const CharacterTable& table) : table_(table) {
    std::size_t above = 0, beside = 0;
    const NormRect* before = nullptr;
    for (const TextCharacter& character : table) {
        const NormRect* box = visible_box(character);
        if (!box) continue;
        if (before && share_x(*before, *box)) ++above;
        if (before && share_y(*before, *box)) ++beside;
        before = box;
    }
    if (above > beside && above >= 2 * beside) mode_ = Mode::Columns;
    if (beside > above && beside >= 2 * above) mode_ = Mode::Lines;
}

bool LineRects::go_on(const NormRect& line, const NormRect& before, const NormRect& next) const {
    switch (mode_) {
        case Mode::Lines:
            return share_y(line, next);
        case Mode::Columns:
            return share_x(line, next);
        case Mode::Mixed:
            break;
    }
    return share_x(before, next) || share_y(before, next);
}

std::vector<NormRect> LineRects::of(std::size_t start, std::size_t end) const {
    std::vector<NormRect> lines;
    const NormRect* before = nullptr;  // null: a new line begins
    for (std::size_t i = start; i < end; ++i) {
        if (table_[i].code == U'\n') before = nullptr;
        const NormRect* box = visible_box(table_[i]);
        if (!box) continue;
        if (before && go_on(lines.back(), *before, *box)) {
            lines.back() = united(lines.back(), *box);
        } else {
            lines.push_back(*box);
        }
        before = box;
    }
    return lines;
}

}  // namespace orvan::pdf

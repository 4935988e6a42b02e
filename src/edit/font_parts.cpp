/*
 * Cuts a text in one pass: a new stretch begins where two neighbouring characters allow it, unless
 * that place lies inside a part that runs against the line.
 */
#include "font_parts.h"

#include <algorithm>

#include "base/text_order.h"
#include "pdf/text/letters/folding.h"

namespace orvan::edit {

std::vector<std::u32string> font_parts(const std::u32string& text, bool right_to_left) {
    std::vector<DirectedPart> turned = parts_on_page(text, right_to_left);
    std::erase_if(turned, [&](const auto& part) { return part.runs_left == right_to_left; });
    const auto stands_alone = [](char32_t c) {
        constexpr char32_t unreadable = 0xFFFD;  // nobody can write it anew
        return c == unreadable || pdf::is_without_blanks(c);
    };
    // Needs i > 0, as it looks at the character before. Blanks and marks stay with what precedes
    // them, so "ab cd" gives "ab " and "cd".
    const auto may_begin_at = [&](std::size_t i) {
        const char32_t before = text[i - 1], next = text[i];
        if (next <= ' ' || is_mark(next)) return false;
        return (before <= ' ' || stands_alone(before) || stands_alone(next)) &&
               std::ranges::none_of(
                   turned, [&](const auto& part) { return part.begin < i && i < part.end; });
    };
    std::vector<std::u32string> parts;
    for (std::size_t i = 0; i < text.size(); ++i) {
        if (i == 0 || may_begin_at(i)) parts.emplace_back();
        parts.back() += text[i];
    }
    return parts;
}

}  // namespace orvan::edit

#include "font_codes.h"
#include "font_face.h"

#include FT_OUTLINE_H

#include <algorithm>

namespace orvan::pdfobj {

namespace {

// Of letters that viewers bring along: nobody sees more than this of them.
Rect usual_ink(const std::u32string& text, double width) {
    constexpr std::u32string_view low = U"acemnorsuvwxz.:+-=~«»";
    constexpr std::u32string_view below = U"gjpqyQ,;()[]{}/|_@§";
    const bool is_known = text.size() == 1 && text[0] < 0x180;
    const bool is_low = is_known && (low.find(text[0]) != low.npos || text[0] == U',');
    const bool is_above = is_known && (below.find(text[0]) == below.npos || text[0] == U'Q');
    return {0, is_above ? -0.02 : -0.22, width, is_low ? 0.56 : (is_known ? 0.78 : 1.0)};
}

}  // namespace

std::optional<Rect> FontCodes::ink(std::uint32_t code) const {
    const std::u32string& letter = text(code);
    const bool is_blank = letter == U" " || letter == U"\u00A0";
    const bool is_drawn_by_content = QPDFObjectHandle(drawings_).isDictionary();
    if (is_drawn_by_content || !has_program_) {
        if (is_blank) return std::nullopt;
        return is_drawn_by_content ? Rect{0, -0.3, width(code), 1} : usual_ink(letter, width(code));
    }
    if (!face_) return is_blank ? std::nullopt : std::optional<Rect>({0, -0.3, width(code), 1});
    std::optional<Rect> box;
    FT_Face face = face_->get();
    const double unit = 1.0 / (face->units_per_EM > 0 ? face->units_per_EM : 1000);
    std::vector<std::uint32_t> glyphs = glyphs_of(code);
    // Where only some tables of the font know the code: the box for unknown letters, which is often
    // wider than the letter, is not what people see.
    if (std::ranges::any_of(glyphs, [](std::uint32_t glyph) { return glyph != 0; })) {
        std::erase(glyphs, 0U);
    }
    for (const std::uint32_t glyph : glyphs) {
        const FT_Outline* drawn = face_->outline(glyph);
        if (drawn == nullptr) continue;
        FT_BBox outline;
        FT_Outline_Get_CBox(drawn, &outline);
        const Rect found{
            static_cast<double>(outline.xMin) * unit, static_cast<double>(outline.yMin) * unit,
            static_cast<double>(outline.xMax) * unit, static_cast<double>(outline.yMax) * unit};
        box = box ? Rect{std::min(box->left, found.left), std::min(box->bottom, found.bottom),
                         std::max(box->right, found.right), std::max(box->top, found.top)}
                  : found;
    }
    return box;
}

}  // namespace orvan::pdfobj

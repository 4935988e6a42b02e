#include "font_codes.h"
#include "font_face.h"

#include FT_OUTLINE_H

#include <algorithm>

namespace orvan::pdfobj {

std::optional<Rect> FontCodes::ink(std::uint32_t code) const {
    if (drawn_) {
        const Rect& ink = drawn(code).ink;
        return ink.empty() ? std::nullopt : std::optional(ink);
    }
    if (!face_) return std::nullopt;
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
        box = box ? united(*box, found) : found;
    }
    return box;
}

Rect FontCodes::room(std::uint32_t code) const {
    const std::u32string& letter = text(code);
    const bool is_blank = letter == U" " || letter == U"\u00A0";
    const double height = is_blank ? 0.3 : 0.75;  // blanks go with what is around them
    const Rect origin = drawn_ ? drawn(code).ink : Rect();
    return {origin.left, origin.bottom, origin.left + (is_vertical_ ? 1 : width(code)),
            origin.bottom + height};
}

}  // namespace orvan::pdfobj

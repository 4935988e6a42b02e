#pragma once

#include "base/fonts/truetype.h"

namespace orvan::pdfobj {

// The drawings of a TrueType program as they are written.
class GlyphOutlines {
  public:
    explicit GlyphOutlines(const fonts::Font& font)
        : outlines_(font.table("glyf")),
          places_(font.table("loca")),
          has_long_places_(font.table("head").u16(50) != 0) {}

    fonts::Table glyph(std::size_t number) const {
        const std::size_t begin = place(number), end = place(number + 1);
        return end > begin ? outlines_.part(begin, end - begin) : fonts::Table();
    }

    // Calls `visit` with the place of each number of another glyph that this one is made of.
    // Answers where its instructions stand, their number first; 0 when it has none.
    template <typename Visit>
    static std::size_t for_each_part(const fonts::Table& glyph, const Visit& visit) {
        const int contours = glyph.i16(0);
        if (contours >= 0) return 10 + static_cast<std::size_t>(contours) * 2;
        constexpr unsigned has_words = 1, has_scale = 8, goes_on = 0x20, has_two_scales = 0x40,
                           has_matrix = 0x80, has_instructions = 0x100;
        unsigned flags = goes_on;
        std::size_t at = 10;
        while ((flags & goes_on) != 0 && at + 4 <= glyph.size()) {
            flags = glyph.u16(at);
            visit(at + 2);
            at += 4 + ((flags & has_words) != 0 ? 4 : 2);
            if ((flags & has_scale) != 0) at += 2;
            if ((flags & has_two_scales) != 0) at += 4;
            if ((flags & has_matrix) != 0) at += 8;
        }
        return (flags & has_instructions) != 0 ? at : 0;
    }

  private:
    std::size_t place(std::size_t number) const {
        return has_long_places_ ? places_.u32(number * 4)
                                : std::size_t{places_.u16(number * 2)} * 2;
    }

    fonts::Table outlines_;
    fonts::Table places_;
    bool has_long_places_;
};

}  // namespace orvan::pdfobj

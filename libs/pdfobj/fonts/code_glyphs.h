#pragma once

#include <cstdint>

#include "../document.h"
#include "encodings.h"
#include "font_face.h"

namespace orvan::pdfobj {

// How the codes of a simple font lead to the glyphs of its program, on the way that viewers take.
class CodeGlyphs {
  public:
    // Both must outlive this object.
    CodeGlyphs(QPDFObjectHandle font, const FontFace& face);

    std::uint32_t glyph(std::uint8_t code) const;  // 0 where there is none

  private:
    enum class Map : std::uint8_t { None, Unicode, Mac, Symbol };

    std::uint32_t glyph_of_true_type(std::uint8_t code) const;
    std::uint32_t glyph_by_name(std::uint8_t code) const;
    std::uint32_t in(Map map, FT_ULong code) const;
    std::uint32_t symbol(std::uint8_t code) const;
    bool has(Map map) const { return find(map) != nullptr; }
    FT_CharMap find(Map map) const;
    // What the code stands for; 0 when the font doesn't say.
    char32_t character(std::uint8_t code) const;

    const FontFace& face_;
    bool is_true_type_ = false;
    bool is_symbolic_ = false;
    bool is_plain_ = false;  // says that it has no symbols
    bool has_encoding_ = false;
    BaseEncoding encoding_ = BaseEncoding::Standard;
    GlyphNames names_;
};

}  // namespace orvan::pdfobj

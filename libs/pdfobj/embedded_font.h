#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <utility>
#include <vector>

#include "base/bytes.h"
#include "base/fonts/truetype.h"
#include "value.h"

namespace orvan::pdfobj {

// Text in a font that the document carries itself: a composite font with Identity-H encoding, whose
// codes are the glyph numbers of a TrueType program with the letters in use. CarriedFont makes it;
// here it becomes objects.

struct GlyphWidth {
    std::uint16_t glyph = 0;
    std::uint16_t width = 0;  // thousandths of an em
    bool operator==(const GlyphWidth&) const = default;
};

// Metrics are in font units, units_per_em to the em, unless told otherwise.
struct SubsetFont {
    Bytes font_program;
    std::string font_name;
    std::array<std::int16_t, 4> bbox{};
    float italic_angle = 0;
    std::uint32_t flags = 0;  // of the font descriptor
    std::uint16_t units_per_em = 0;
    std::int16_t ascender = 0;
    std::int16_t descender = 0;
    std::int16_t cap_height = 0;
    std::uint16_t stem_v = 0;           // thousandths of an em
    std::vector<std::u32string> texts;  // what each glyph stands for
    std::vector<GlyphWidth> widths;     // ascending by glyph
    std::uint16_t default_width = 0;    // thousandths of an em
};

// All but the letters' program and texts. The advances are those of its glyphs, in font units.
SubsetFont described_font(const fonts::Metrics& metrics, const std::string& font_name,
                          const std::vector<std::uint32_t>& advances);

// The /ToUnicode program, which makes the text searchable and lets it be copied.
std::string build_to_unicode_cmap(const std::string& font_name,
                                  const std::vector<std::u32string>& texts);

// The five objects of the font, numbered one after the other from first_number. The last one is
// the font itself, to be named in a resource dictionary.
std::vector<std::pair<ObjectId, Value>> make_font_objects(const SubsetFont& font,
                                                          std::uint32_t first_number);

// The same, put into a document. Answers the font itself.
QPDFObjectHandle add_font(const Document& document, const SubsetFont& font);

}  // namespace orvan::pdfobj
